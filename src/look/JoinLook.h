#pragma once

// Gives the program its icon and its ring sounds. The pictures need no such call.
void joinLook();
