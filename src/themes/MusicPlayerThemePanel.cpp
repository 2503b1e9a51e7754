/*
 * Builds a PlayerPanel from a skin's XML in one pass. A Reader gets each element from the parser
 * and hands it on by its name: Theme sets the density and version by which later elements are
 * measured, Panel opens a page, and the controls that follow are added to it. Positions and font
 * sizes are turned from the file's units into points as they are read. The Reader's state runs on
 * from element to element, so each file gets a new one.
 */
#include "themes/MusicPlayerThemePanel.h"

#include "foundation/device/DeviceDescription.h"
#include "platform/core/Bundle.h"
#include "platform/core/Warning.h"
#include "platform/ui/drawing/ColorParsing.h"
#include "platform/ui/drawing/Text.h"
#include "themes/SkinXml.h"
#include "themes/ThemeUtil.h"

#include <algorithm>

namespace {

using Kind = SkinButton::Kind;

struct ButtonId {
    QStringView id;
    Kind kind;
    // In the order of the faces in NormalIcon; a row needs as many keys as its kind has faces, and
    // the rest stay null.
    std::array<const char *, 4> textKeys; // of what each face says: a skin names its pictures as it likes
};

// Buttons with other IDs are ignored by readButton(). The kind given here, not the file, decides
// how many faces are read.
constexpr ButtonId ButtonIds[] = {
    {u"ListButton", Kind::Button, {"Picture_Back"}},
    {u"PrevSongButton", Kind::Button, {"Picture_Previous"}},
    {u"NextSongButton", Kind::Button, {"Picture_Next"}},
    {u"EQButton", Kind::Button, {"sidebarmenu eq"}},
    {u"DownloadButton", Kind::Button, {"Download"}},
    {u"ShareButton", Kind::Button, {"Picture_Share"}},
    {u"ChangeSkinButton", Kind::Button, {"sidebarmenu skin"}},
    {u"PlayingListButton", Kind::Button, {"Head Title"}},
    {u"PlayPauseButton", Kind::State2Button, {"Picture_Play", "Picture_Pause"}},
    {u"LoveButton", Kind::State2Button, {"Picture_Love", "Picture_Unlove"}},
    {u"SleepButton", Kind::State2Button, {"sidebarmenu sleep", "sidebarmenu sleep"}},
    {u"CollectButton", Kind::State2Button, {"Picture_Love", "Picture_Unlove"}},
    {u"RepeatButton", Kind::RepeatButton, {"Repeat List", "Repeat One", "Normal", "Repeat Shuffle"}},
};

constexpr int LargestFont = 400;
constexpr int MostControls = 500; // real skins have some 50
constexpr double StatusBarHeight = 20;

QStringList wordsOf(const QString &text) {
    // split() would make one empty word of an empty text, and callers that count the words would
    // see one too many.
    return text.isEmpty() ? QStringList() : text.split(u' ');
}

std::optional<Alignment> alignmentOf(const SkinElement &element) {
    // The position in this list becomes the enum's value, so the order must be that of Alignment.
    // Other words, "Both" among them, give nothing and leave the choice to the caller.
    const auto index = QStringList{"Left", "Center", "Right"}.indexOf(element.text("Align"));
    return index < 0 ? std::nullopt : std::optional(static_cast<Alignment>(index));
}

// "Rotation(degrees)" or "Rotation(x y degrees)", with the anchor always at double density.
std::optional<SkinRotation> rotationOf(const QString &text, QSizeF size) {
    const QStringView opening = u"Rotation(";
    if (!text.startsWith(opening) || text.size() == opening.size())
        return std::nullopt;
    // chopped() drops the closing bracket.
    const auto arguments = wordsOf(text.mid(opening.size()).chopped(1));
    if (arguments.size() != 1 && arguments.size() != 3)
        return std::nullopt;
    SkinRotation rotation{{0.5, 0.5}, leadingNumber(arguments.last())};
    // The anchor becomes a fraction of the control's size: "Rotation(100 50 30)" on a control of
    // 100 by 100 points gives 100 / 200 = 0.5 and 50 / 200 = 0.25, turned by 30 degrees. A control
    // smaller than a point in either direction keeps the centre, which also avoids dividing by
    // zero.
    if (arguments.size() == 3 && size.width() >= 1 && size.height() >= 1)
        rotation.anchor = {leadingNumber(arguments[0]) / (2 * size.width()),
                           leadingNumber(arguments[1]) / (2 * size.height())};
    // No turn at all is the same as no rotation.
    return qFuzzyIsNull(rotation.degrees) ? std::nullopt : std::optional(rotation);
}

class Reader {
public:
    explicit Reader(QString skinPath) : skinPath_(std::move(skinPath)) {}

    PlayerPanel read(const QByteArray &file) {
        // The second callback forgets the page, so controls are skipped until another Panel with
        // an ID opens one.
        const auto error = parseSkinXml(
            file, [this](const SkinElement &element) { readElement(element); }, [this] { page_ = nullptr; });
        if (error.isNull())
            return panel_;
        warn("music player parse failed: %", {error});
        // A file that breaks off in the middle gives an empty panel, not the half that was read.
        return {};
    }

private:
    // Theme has to come before the fonts and controls, which would otherwise be read with density
    // 1 and version 0. The count of controls runs over all pages and includes elements inside a
    // page that no branch knows; beyond MostControls the rest is passed over, while Theme, Font,
    // View and Panel are still read.
    void readElement(const SkinElement &element) {
        const auto &name = element.name();
        const auto id = element.text("ID");
        if (name == u"Theme")
            readTheme(element);
        else if (name == u"Font")
            panel_.defaultFont = font(element.text("FontName"), fontSize(element, "FontStyle", 0));
        else if (name == u"View" && id == u"Portait")
            readView(element);
        else if (name == u"Panel")
            beginPage(element);
        else if (!page_ || ++controls_ > MostControls)
            return;
        else if (name == u"Icon" && element.has("Icon"))
            readIcon(element);
        else if (name == u"Image" && (id == u"AlbumCover" || id == u"MiniAlbumCover"))
            page_->covers[id] = {turnable(element), image(element.text("DefaultImage"))};
        else if (name == u"Text" && !id.isEmpty())
            readText(element);
        else if (name == u"Button")
            readButton(element);
        else if (name == u"Slide" && id == u"Guage")
            readSlider(element);
        else if (name == u"LyricShow" && id == u"LyricShow")
            readLyric(element);
    }

    void readTheme(const SkinElement &element) {
        panel_.author = element.text("Author");
        panel_.version = element.text("Ver");
        version_ = static_cast<float>(leadingNumber(panel_.version));
        const auto size = wordsOf(element.text("Size"));
        panel_.size =
            size.size() == 2 ? QSize(leadingInteger(size[0]), leadingInteger(size[1])) : QSize(320, 480);
        // On a phone a width of 640 means two units to a point; on a pad any width but 768 does.
        // "640 960" on a phone thus gives density 2 and a page of 320 by 480 points.
        density_ = (isPad_ ? panel_.size.width() != 768 : panel_.size.width() == 640) ? 2 : 1;
        // Without a proper Size the page size stays invalid, although panel_.size has its default.
        panel_.pageSize = size.size() == 2 ? QSizeF(panel_.size) / density_ : QSizeF();
    }

    void readView(const SkinElement &element) {
        panel_.background = image(element.text("BackGround"));
        panel_.statusBarStyle = element.statusBarStyle();
    }

    void beginPage(const SkinElement &element) {
        // An ID that comes again starts with an empty page in place of the earlier one. A panel
        // without an ID leaves page_ null, and its controls are dropped.
        page_ = element.has("ID") ? &(panel_.pages[element.text("ID")] = {}) : nullptr;
        if (page_)
            page_->zOrder = leadingInteger(element.text("ZOrder"));
    }

    void readIcon(const SkinElement &element) {
        SkinIcon icon{control(element), image(element.text("Icon"))};
        // Old skins leave room for the status bar everywhere but in their backdrop.
        if (element.text("ID").startsWith(u"FullBkg") && version_ <= 3.2) {
            icon.portraitFrame.moveTop(0);
            // Worked out again because it falls back on the portrait frame, which has just been
            // moved.
            icon.landscapeFrame = landscapeFrame(element, icon.portraitFrame);
        }
        page_->icons.append(icon);
    }

    void readText(const SkinElement &element) {
        SkinText text{control(element), lettering(element, "", 0)};
        // fontSize() divides by the density, so the default is multiplied first and comes out as
        // 16 points either way.
        const int size = fontSize(element, "FontSize", 16 * density_);
        // Replaces the font that lettering() chose with its default size of 0. If there is no font
        // of that name, the size from the file is dropped too and the system font is taken in 18.
        text.lettering.font = fontNamed(element.text("FontName"), size).value_or(systemFont(18));
        if (!text.lettering.color.isValid())
            text.lettering.color = Qt::white;
        text.alignment = alignmentOf(element).value_or(Alignment::Center);
        text.showPrefix = element.text("Header") == u"1";
        page_->texts[element.text("ID")] = text;
    }

    void readButton(const SkinElement &element) {
        const auto id = element.text("ID");
        const auto *known = std::ranges::find_if(ButtonIds, [&](const auto &row) { return row.id == id; });
        if (known == std::end(ButtonIds))
            return;
        const auto kind = known->kind;
        const int faces = kind == Kind::RepeatButton ? 4 : kind == Kind::State2Button ? 2 : 1;
        const auto normal = wordsOf(element.text("NormalIcon"));
        const auto pressed = wordsOf(element.text("PressedIcon"));
        // A button with several states needs a picture for each: a RepeatButton that names three
        // is left out. A plain button is kept even without a name.
        if (kind != Kind::Button && normal.size() < faces)
            return;

        SkinButton button{turnable(element), kind, {}, {}};
        // value() gives an empty name where PressedIcon has fewer words than there are faces.
        for (int index = 0; index < faces; ++index)
            button.faces.append({image(normal.value(index))
                                     .saying(Bundle::text(known->textKeys[static_cast<std::size_t>(index)])),
                                 image(pressed.value(index))});
        // A repeat button keeps a null picture here; the others take the first word and say the
        // text of their first face.
        if (kind != Kind::RepeatButton)
            button.disabled = image(wordsOf(element.text("DisabledIcon")).value(0))
                                  .saying(Bundle::text(known->textKeys[0]));
        // One pressed picture on any face is enough to turn this off for the whole button.
        button.showsTouch =
            std::ranges::all_of(button.faces, [](const auto &face) { return face.pressed.isNull(); });
        page_->buttons[id] = button;
    }

    void readSlider(const SkinElement &element) {
        const auto place = control(element);
        const auto size = place.portraitFrame.size();
        const auto fitted = [&](const char *attribute) {
            const auto picture = image(element.text(attribute));
            // At double density the picture is brought to the control's size in points. At single
            // density, or for a control without an area, it keeps its own size; SlideIcon2 always
            // does.
            return density_ == 2 && !size.isEmpty() ? picture.resized(size) : picture;
        };
        page_->gauge = {place,
                        fitted("BkgIcon"),
                        fitted("SlideIcon"),
                        image(element.text("SlideIcon2")),
                        fitted("KnobIcon").saying(Bundle::text("Picture_Position")),
                        fitted("KnobPressedIcon"),
                        element.text("Style") == u"Vertical"};
    }

    void readLyric(const SkinElement &element) {
        constexpr int DefaultSize = 40;
        // The default is in the file's units, unlike that of readText(): 40 becomes 40 points at
        // density 1 and 20 at density 2. "Both" is no Alignment, so it leaves that empty and sets
        // the last member instead.
        page_->lyric = {control(element), lettering(element, "", DefaultSize),
                        lettering(element, "Selected", DefaultSize), alignmentOf(element),
                        element.text("Align") == u"Both"};
    }

    SkinControl control(const SkinElement &element) const {
        // Phone skins before version 4 count from below the status bar.
        const double offset = !isPad_ && version_ < 4 ? StatusBarHeight : 0;
        // The shift is added after the division, so it is in points. In a phone skin of version 3
        // with density 2, "0 88 640 100" gives top 44 + 20 = 64 and height 50. A LandscapePosition
        // of its own is not shifted; without one, the shifted portrait frame is used.
        const auto portrait = rect(element.text("Position")).translated(0, offset);
        return {portrait, landscapeFrame(element, portrait), leadingInteger(element.text("ZOrder")), {}, {}};
    }

    SkinControl turnable(const SkinElement &element) const {
        auto result = control(element);
        result.transform = rotationOf(element.text("Transform"), result.portraitFrame.size());
        result.animation = rotationOf(element.text("Animation"), result.portraitFrame.size());
        return result;
    }

    QRectF landscapeFrame(const SkinElement &element, const QRectF &portrait) const {
        const auto text = element.text("LandscapePosition");
        return text.isEmpty() ? portrait : rect(text);
    }

    QRectF rect(const QString &text) const {
        const auto parts = wordsOf(text);
        // Fewer than four words give an empty frame, and further ones are ignored. Negative widths
        // and heights become 0, while a negative position is kept.
        if (parts.size() < 4)
            return {};
        const auto number = [&](int index) { return leadingNumber(parts[index]) / density_; };
        return {number(0), number(1), std::max(0.0, number(2)), std::max(0.0, number(3))};
    }

    SkinLettering lettering(const SkinElement &element, const QByteArray &suffix, int defaultSize) const {
        // The suffix goes behind the attribute's name: "Selected" reads FontNameSelected,
        // FontSizeSelected and so on. What is missing there doesn't fall back on the plain
        // attribute.
        const auto named = [&](const char *attribute) { return QByteArray(attribute + suffix); };
        return {font(element.text(named("FontName")), fontSize(element, named("FontSize"), defaultSize)),
                element.color(named("FontColor")), element.color(named("FontShadowColor")),
                element.color(named("FontGlowColor"))};
    }

    int fontSize(const SkinElement &element, const char *attribute, int otherwise) const {
        const int size = element.has(attribute) ? leadingInteger(element.text(attribute)) : otherwise;
        // Whole division: 33 at density 2 gives 16. Sizes of 0 or below become 1, so a font never
        // gets a size it can't have.
        return std::clamp(size / density_, 1, LargestFont);
    }

    static QFont font(const QString &name, int size) {
        return fontNamed(name, size).value_or(systemFont(size));
    }
    // Each picture is read once, however many controls show it: UIImage keeps only the last large one.
    UIImage image(const QString &name) {
        const auto known = images_.constFind(name);
        return known != images_.cend() ? *known
                                       : *images_.insert(name, ThemeUtil::imageForPlay(name, skinPath_));
    }

    const QString skinPath_;
    const bool isPad_ = DeviceDescription::sharedDeviceDescription().isPad();
    int density_ = 1; // the file's units in a point
    float version_ = 0;
    PlayerPanel panel_;
    // The panel's own pages are built by value, so nothing outside the Reader holds this pointer.
    PlayerPanelPage *page_ = nullptr; // that controls are added to
    int controls_ = 0;
    QHash<QString, UIImage> images_;
};

} // namespace

PlayerPanel MusicPlayerThemePanel::parseMusicPlayerPanelWithFile(const QString &skinPath) {
    return loadPlayerPanel(readSkinFile(ThemeUtil::xmlPathForPlay(skinPath)), skinPath);
}

PlayerPanel MusicPlayerThemePanel::loadPlayerPanel(const QByteArray &file, const QString &skinPath) {
    // A new Reader for each call, so density, version, the count of controls and the known
    // pictures don't pass from one skin to the next.
    return Reader(skinPath).read(file);
}
