#pragma once

// Registers the web page screen, and tells the kit of the roots and the user. For the start of the program,
// and for tests.
void joinScreenFramework();
