/*
 * Leads the application's ways to the desktop into its present home, and puts them back when it
 * ends. The file chooser answers from the dice given, which must therefore outlive this object.
 */
#pragma once

#include "platform/core/Home.h"
#include "platform/core/Keychain.h"
#include "platform/ui/controllers/FileChooser.h"
#include "shell/random/Dice.h"
#include "support/OpenedAddresses.h"
#include "support/PretendedMailer.h"

#include <QDir>

// While it lives no browser, mail program, file manager or file chooser opens, and the trash and the keychain
// lie in the application's present home.
class PretendedDesktop {
public:
    explicit PretendedDesktop(Dice &dice) {
        QDir().mkpath(Home::path() + "/user-data");
        QDir().mkpath(Home::path() + "/music");
        qputenv("XDG_DATA_HOME", QFile::encodeName(Home::path() + "/user-data"));
        Keychain::useFile(Home::path() + "/keychain");
        FileChooser::pretend([&dice](bool wantsFolder) -> QString {
            // An empty path in a quarter of the cases, as when nothing is chosen.
            if (dice.oneIn(4))
                return {};
            if (wantsFolder)
                return Home::path() + dice.pick<QString>({"/music", "/nowhere"});
            QImage photo(dice.pick<QSize>({{1, 1}, {900, 3}, {640, 480}}), QImage::Format_RGB32);
            photo.fill(Qt::darkCyan);
            const QString path = Home::path() + "/photo.png";
            photo.save(path);
            // Sometimes a file that is no picture, though one was wanted.
            return dice.oneIn(4) ? Home::path() + "/keychain" : path;
        });
    }
    ~PretendedDesktop() {
        FileChooser::pretend({});
        Keychain::useFile({});
        qputenv("XDG_DATA_HOME", userData_);
    }

private:
    OpenedAddresses opened_;
    const PretendedMailer mailer_;
    // Read before the constructor's body overwrites the variable, so the destructor can restore
    // it.
    const QByteArray userData_ = qgetenv("XDG_DATA_HOME");
};
