#pragma once

// Gives the library what it asks of the pictures.
void joinPictures();
