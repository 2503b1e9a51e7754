#pragma once

// At the start, on the main thread: restores the session, and fills the hooks of the floors below.
void joinAccount();
