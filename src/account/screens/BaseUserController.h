#pragma once

#include "account/screens/RaImagePicker.h"
#include "account/screens/ScreenCall.h"
#include "screen-framework/NBaseListController.h"

class ProgressOverlay;

// What the profile's screens share: one change at a time under a progress overlay, and a toast with its
// outcome. A change that succeeds closes the screen, and so does the end of the session.
class BaseUserController : public NBaseListController,
                           public RaUserAPIDelegate,
                           public RaImagePickerDelegate {
public:
    BaseUserController() : NBaseListController(UITableView::Grouped) { themeInsensitive = true; }

    void viewDidLoad() override;
    void apiDidFinishedWithResult(const RaUserDicResult &result) override; // overrides call it first
    void didFinishedPickingImage(const UIImage &, const QString &filePath, ProfilePicture tag) override;

protected:
    // By the number that the service has for it.
    struct Sex {
        const char *textKey;
        const char *picture;
        QColor color;
    };
    static constexpr Sex Sexes[] = {{"Female", "female.png", {213, 145, 189}},
                                    {"Male", "male.png", {111, 169, 210}}};
    [[nodiscard]] static int sexOfUser();

    void sendBirthdayRequest(qint64 secondsSince1970);
    void changeGender(int sex);
    void sendRequestForNickname(const QString &nickName);
    void sendRequestForPassword(const QString &oldPassword, const QString &newPassword);
    void changePicture(ProfilePicture picture);

    void showToast(const QString &text);
    QMarginsF tableInsets() const override { return barInsets(); }

private:
    void send(UserAPI api, const RaUserDicBase &parameters);

    ScreenCall call_;
    std::shared_ptr<RaImagePicker> picker_;
    std::shared_ptr<ProgressOverlay> activityIndicator_;
    Observation loggedOut_;
};
