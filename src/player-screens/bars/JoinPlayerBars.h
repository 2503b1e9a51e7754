#pragma once

// Registers the two bars, the play queue and the sleep screen.
void joinPlayerBars();
