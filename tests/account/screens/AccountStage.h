#pragma once

#include "account/AccountServices.h"
#include "account/JoinAccount.h"
#include "account/RaUser.h"
#include "account/RaUserAPI.h"
#include "account/screens/AccountForm.h"
#include "account/screens/JoinAccountScreens.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/Keychain.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/Reachability.h"
#include "screen-framework/JoinScreenFramework.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "stand-in/AccountPaths.h"
#include "stand-in/StandInService.h"
#include "support/ActiveWindow.h"
#include "support/FileDialogue.h"
#include "support/Stage.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/entries/RaEntryView.h"

#include <QPainter>
#include <gmock/gmock.h>

// The account's screens over an empty root, against the stand-in service. Nobody is logged in.
class AccountStage : public testing::Test, protected Stage {
protected:
    // The keychain is pointed at the temporary directory before the account joins, so that a login
    // kept there belongs to this test alone.
    explicit AccountStage(Idiom idiom = Idiom::Pad) : Stage(idiom) {
        Keychain::useFile(files.filePath("keychain.plist"));
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        ListManager::sharedListManager().ensureDBExecutable();
        joinAccount();
        joinScreenFramework();
        joinAccountScreens();
        show(make<NBaseFrameController>());
        activate(window->surface());
    }
    // This body runs before the members go, so open requests are cancelled while the service is
    // still there. A test that pretended to be offline must not leave the next one so.
    ~AccountStage() override {
        HttpQueue::shared().cancelAll();
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }

    // As the shell opens it.
    void open(const ScreenPtr &screen) {
        // The pad gets a popover pointing at a fixed square near the left edge, the phone a
        // navigation controller over the stack.
        if (deviceFacts().isPad)
            NavigationPopoverController::popoverControllerWithRootController(screen)->present(
                {40, 240, 72, 72}, *window, Arrow::Left, true);
        else
            stack()->present(make<NBaseNavigationController>(screen), true);
        settle();
    }
    // Goes through the API, not the form, so a test can start logged in with no screen open. A
    // failed ASSERT leaves only this function; its caller goes on.
    void logIn() {
        RaUserDicLogin parameters;
        parameters.setParam_user_name("anna@example.org");
        parameters.setParam_password("secret-anna");
        const auto call = RaUserAPI::create(UserAPI::Login);
        call->runAPIWithParam(parameters);
        awaitAnswers();
        ASSERT_TRUE(user().isLoggedIn());
    }
    void awaitAnswers() {
        // Both conditions are needed: an answer may still have to be handled, and handling it may
        // send the next request.
        ASSERT_TRUE(
            RunLoop::runUntil([] { return RunLoop::settle() && HttpQueue::shared().requests().isEmpty(); }));
        settle();
    }

    // By the key of its text.
    bool sees(const char *key) { return hand.sees(Bundle::text(key)); }
    void tap(const char *key) {
        hand.tap(Bundle::text(key));
        awaitAnswers();
    }
    // Not the bar's title, which may read the same.
    void send(const char *key) {
        const auto button = hand.find<RequestButton>(Bundle::text(key));
        ASSERT_TRUE(button);
        hand.tap(*button);
        awaitAnswers();
    }
    // The text of the toast, which goes away.
    QString takeToast() {
        // Gives an empty string when there is no toast, so comparing with "" checks that none was
        // shown.
        const auto toast = hand.find<RaToast>();
        if (!toast)
            return {};
        const auto parts = toast->subviews();
        toast->dismissToast();
        return parts.back()->readableText();
    }

    std::vector<std::shared_ptr<RaEntryView>> entries() { // of the screen in front, from the top
        auto all = hand.findAll<RaEntryView>();
        std::erase_if(all, [&](const auto &entry) {
            // An entry covered by another screen is not what a tap in its middle would hit, so it
            // is dropped.
            return !window->hitTest(Hand::middleOf(entry->textField()))->isDescendantOf(*entry);
        });
        std::ranges::sort(all, {}, &UIView::tag);
        return all;
    }
    // In place of what the entries hold; the last one keeps the keyboard.
    void fillIn(const QStringList &texts) {
        // Fewer texts than entries are allowed: one text for a form of three replaces the first
        // and leaves the other two as they are.
        const auto form = entries();
        ASSERT_GE(std::ssize(form), texts.size());
        for (qsizetype index = 0; index < texts.size(); ++index) {
            form[static_cast<std::size_t>(index)]->becomeFirstResponder();
            hand.wait(350);
            hand.typeAnew(texts[index]);
        }
    }
    QStringList errors() {
        QStringList all;
        for (const auto &entry : entries())
            all.append(entry->errorMsg());
        return all;
    }

    // Red at the left, green in the middle, blue at the right: three squares.
    QString photo() const {
        QImage pixels(900, 300, QImage::Format_RGB32);
        QPainter painter(&pixels);
        // exchange() hands out the old x and moves on by 300, so the squares start at 0, 300 and
        // 600.
        for (int x = 0; const auto color : {Qt::red, Qt::green, Qt::blue})
            painter.fillRect(std::exchange(x, x + 300), 0, 300, 300, color);
        pixels.save(files.filePath("photo.png"));
        return files.filePath("photo.png");
    }
    // From the question where it comes from, up to the crop.
    void choosePhoto(const QString &path) {
        hand.tap(Bundle::text("PhotoLibrary"));
        answerFileDialogue(*window, path);
        settle();
    }

    static RaUser &user() { return RaUser::currentActiveUser(); }
    // The service's own state, not a copy: a test can change it to steer the next answer.
    stand_in::Accounts &accounts() { return service.state<stand_in::Accounts>(); }
    stand_in::Account &anna() { return accounts().users[stand_in::Accounts::Anna]; }
    qsizetype accountCalls() const { return service.calls("/raus/user").size(); }

    const QTemporaryDir files;
    StandInService service;
};

class AccountStageOfPhone : public AccountStage {
protected:
    AccountStageOfPhone() : AccountStage(Idiom::Phone) {}
};
