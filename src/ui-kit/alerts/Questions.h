#pragma once

#include "platform/core/Deferred.h"

#include <QString>

// An alert with "Cancel" and one button that goes on, which is "Ok" unless it is named.
void askToConfirm(const QString &title, const QString &message, Deferred<> confirmed);
void askToConfirm(const QString &title, const QString &message, const QString &button, Deferred<> confirmed);

// Before a song is taken out of the favourites.
void askToUncollect(const QString &songTitle, Deferred<> confirmed);

// For a screen that the only-Wi-Fi mode keeps offline. A yes ends the mode, unless Wi-Fi has come meanwhile;
// the screen hears of either through "NetworkUseChanged".
void askToGoOnline();
