#pragma once

// Lets the floors below show toasts and ask questions, and gives the text editors their menus in the
// language of the interface. For the start of the program, and for tests.
void joinUiKit();
