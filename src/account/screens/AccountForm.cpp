/*
 * Builds the column of entries and buttons that a screen derived from it fills in its own
 * viewDidLoad, after calling this one. setNeedSetContentInset places the column in the free area,
 * raised by slid_; slideUp changes that offset and asks for a new layout. Losing the keyboard goes
 * through resignKeyboard, which also slides the column back. That path reads sendButton_, so a
 * screen has to call addSendButton before it can disappear or have its ground touched.
 */
#include "account/screens/AccountForm.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controllers/UIPopoverController.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "screen-framework/RightButtonAction.h"
#include "ui-kit/entries/RaAutoEntryView.h"

void RequestButton::init() {
    UIButton::init();
    setBackgroundImage(UIImage::named(picture_));
    setTitleColor(Qt::white);
    setTitleColor(QColor(255, 255, 255, 150), ControlState::Highlighted);
    indicatorView_ = add<UIActivityIndicatorView>({}, UIActivityIndicatorView::White);
    indicatorView_->setCenter(bounds().center());
    // Gives the button its first title, and needs indicatorView_ to be there already.
    setBusy(false);
}

void RequestButton::setBusy(bool busy) {
    setTitle(busy ? QStringLiteral("") : Bundle::text(titleKey_));
    busy ? indicatorView_->startAnimating() : indicatorView_->stopAnimating();
}

void AccountForm::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    contentView()->setBackground(QColor(244, 247, 249));
    form_ = contentView()->add<UIView>({0, 0, FormWidth, 0});
    // Added before the entries, so it lies behind them and takes the touches that miss them.
    const auto ground = form_->add<UIButton>({0, 0, FormWidth, 0});
    ground->setAutoresizing(Flexible::Height);
    ground->addTarget(weak(this), [this](UIControl &) { resignKeyboard(); });
    setNeedSetContentInset();
}

void AccountForm::viewWillDisappear(bool animated) {
    NBaseFrameController::viewWillDisappear(animated);
    resignKeyboard();
}

void AccountForm::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // A layout can be asked for before viewDidLoad has made the form. With the free area's centre
    // at 200 the column starts at 200 - 160 = 40; a slid_ of 44 puts it 44 points higher.
    if (form_)
        form_->setFrame({freeArea().center().x() - FormWidth / 2, freeArea().top() - slid_, FormWidth,
                         freeArea().height()});
}

std::shared_ptr<RaEntryView> AccountForm::addEntry(const QRectF &frame, RaEntryElement element) {
    std::shared_ptr<RaEntryView> entry = element.entryType == EntryType::Email
                                             ? form_->add<RaAutoEntryView>(frame)
                                             : form_->add<RaEntryView>(frame);
    element.secureTextEntry = element.entryType == EntryType::Password;
    element.delegate = weak(this);
    // Taken before the push below, so the first entry gets 1001 and the second 1002.
    // LoginController works out from this how far to slide.
    entry->setTag(FirstEntryTag + static_cast<int>(entries_.size()));
    entry->prepareForElement(std::make_shared<RaEntryElement>(std::move(element)));
    entries_.push_back(entry);
    return entry;
}

std::shared_ptr<RequestButton> AccountForm::addSendButton(const QRectF &frame, const char *titleKey,
                                                          const char *picture, std::function<void()> send) {
    auto button = form_->add<RequestButton>(frame, titleKey, picture);
    button->titleLabel().setFont(systemFont(18));
    button->addTarget(weak(this), [send = std::move(send)](UIControl &) { send(); });
    sendButton_ = button;
    return button;
}

bool AccountForm::isFilledIn(RaEntryView &entry, const QString &complaint) {
    const bool isEmpty = entry.element().textValue.isEmpty();
    if (isEmpty)
        entry.showErrorMsg(complaint);
    return !isEmpty;
}

QString AccountForm::getDescOfErr(const RaUserDicResult &result, std::initializer_list<Refusal> known) {
    // The screen's own text for a code goes before the service's message, and the generic text is
    // left for a result that has neither.
    if (const auto *refusal = std::ranges::find(known, result.errCode, &Refusal::code);
        refusal != known.end())
        return Bundle::text(refusal->textKey);
    return result.message().isEmpty() ? Bundle::text("Unknown Error") : result.message();
}

void AccountForm::resignKeyboard() {
    for (const auto &entry : entries_)
        entry->resignFirstResponder();
    slideUp(0);
}

void AccountForm::slideUp(double distance) {
    // No keyboard comes up over it, so a form that is seen whole stays under the pointer.
    if (sendButton_->frame().bottom() <= freeArea().height())
        distance = 0;
    // In a popover the exchange isn't reached, so slid_ keeps its value. Elsewhere it stores the
    // new distance and compares the old one, so asking twice for the same distance animates once.
    if (!sharedPopoverController() && std::exchange(slid_, distance) != distance)
        UIView::animate(0.3, [this] { setNeedSetContentInset(); });
}

void AccountForm::leave() {
    if (const auto popover = sharedPopoverController())
        popover->dismiss(true);
    else
        dismiss(true);
}

BarButtonItemPtr wordBarButton(const char *titleKey, NBaseFrameController &screen) {
    auto item = make<TVBarButtonItem>(Bundle::text(titleKey), rightButtonAction(screen));
    item->setImage(UIImage::named("user_navi_button.png"));
    item->setWidth(76);
    return item;
}
