#pragma once

class UIView;

// Lays out a screen that nobody sees yet, and draws its pictures on another thread. Otherwise the first
// frames that show it would wait for them.
void drawPicturesAhead(UIView &screen);
