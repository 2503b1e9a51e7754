/*
 * Fills the hooks that the lower layers leave open with the toasts, alerts and theme pictures of
 * the interface, and loads Qt's own translations. The application object must exist by then, as Qt
 * installs no translator without it.
 */
#include "ui-kit/JoinUiKit.h"

#include "foundation/FoundationServices.h"
#include "pictures/PictureServices.h"
#include "platform/core/Bundle.h"
#include "platform/core/Singleton.h"
#include "playback/PlaybackServices.h"
#include "themes/ThemeManage.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QTranslator>

namespace {

// Cut, copy and paste are Qt's own words.
void translateEditors() {
    // Qt keeps only a pointer to the translator, so it has to outlive this call. It is taken out
    // first, so that a repeated call doesn't install it twice.
    auto &translator = Singleton<QTranslator>::get();
    QCoreApplication::removeTranslator(&translator);
    if (translator.load(Bundle::language() == u"zh-Hant" ? "qtbase_zh_TW" : "qtbase_zh_CN",
                        QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&translator);
}

} // namespace

void joinUiKit() {
    foundationServices().showToast = [](const QString &text) { RaToast::showWithText(text); };
    playbackServices().ask = [](const PlaybackServices::Question &question,
                                std::function<void(bool)> answered) {
        // Button 0 is the "no" and 1 the "yes", so anything but 1 answers false.
        showAlert(question.title, question.message, question.no, {question.yes},
                  {Unowned, [answered = std::move(answered)](int button) { answered(button == 1); }});
    };
    // The theme is looked up at each call, so the pictures follow a change of skin.
    pictureServices().inLoveImage = [] { return currentTheme()->songListItemPanel().inLoveImage(); };
    pictureServices().unLoveImage = [] { return currentTheme()->songListItemPanel().unLoveImage(); };
    translateEditors();
}
