/*
 * Builds the colours of one skin from its list XML. The parser's callbacks find the panel that a
 * Panel element names and write the Color elements inside it there, mostly through a table from ID
 * to role. After parsing, gaps are filled and the solid ground is worked out from the finished
 * colours. Pictures are not held as members but asked for by path on each call.
 */
#include "themes/ThemeDescription.h"

#include "foundation/device/DeviceDescription.h"
#include "platform/core/Warning.h"
#include "platform/ui/drawing/ColorParsing.h"
#include "platform/ui/views/UIView.h"
#include "themes/SkinColors.h"
#include "themes/SkinXml.h"
#include "themes/ThemeUtil.h"

namespace {

using Colors = ListThemePanel::Colors;

// Several IDs share a role, such as "Text" and "TitleText". When a panel has both, the one later
// in the file wins.
constexpr std::pair<QStringView, Colors::Pair Colors::*> PairIds[] = {
    {u"TitleText", &Colors::titleText},
    {u"Text", &Colors::titleText},
    {u"SubTitleText", &Colors::subTitleText},
    {u"SubText", &Colors::subTitleText},
    {u"ContentText", &Colors::contentText},
    {u"SubContentText", &Colors::additionalText},
    {u"ControlText", &Colors::additionalText},
    {u"TimeText", &Colors::additionalText},
    {u"Content", &Colors::background},
    {u"Background", &Colors::background},
    {u"TopBar", &Colors::topBar},
    {u"SubBar", &Colors::subBar},
    {u"BottomBar", &Colors::bottomBar},
};

void readColor(const SkinElement &element, ListThemePanel &panel) {
    const auto id = element.text("ID");
    const StatusColors pair{element.color("Normal"), element.color("Selected")};
    // This lookup and the chain below both run: a "Content" with a valid Normal2 sets the
    // background pair and also hands on three optional colours.
    for (const auto &[name, role] : PairIds)
        if (name == id)
            panel.colors().*role = pair;

    const auto addOptional = [&](std::initializer_list<const char *> attributes) {
        for (const auto *attribute : attributes)
            panel.addOptionalColor(element.color(attribute));
    };
    if (id == u"Indicator")
        panel.colors().indicator = pair.normalColor;
    else if (id == u"Separator")
        panel.colors().separator = pair.normalColor;
    else if ((id == u"Content" || id == u"Background") && element.color("Normal2").isValid())
        addOptional({"Normal", "Normal2", "Selected"});
    else if (id == u"AvatarFrame")
        addOptional({"Normal"});
    else if (id == u"Progress")
        addOptional({"Normal", "Selected", "Selected2"});
    else if (id == u"ControlBackground" || id == u"TabBackground")
        panel.addOptionalStatusColor(pair);
}

} // namespace

ThemeDescription::ThemeDescription(const QString &themeName, SkinType type)
    : ThemeDescription(
          themeName, type,
          readSkinFile(ThemeUtil::xmlPathForList(ThemeUtil::skinPathWithFolderName(themeName, type)))) {}

// rootFilePath_ must stay declared before the panels, because their default initializers read it.
ThemeDescription::ThemeDescription(const QString &themeName, SkinType type, const QByteArray &listFile)
    : themeName_(themeName), type_(type), rootFilePath_(ThemeUtil::skinPathWithFolderName(themeName, type)) {
    // Made before parsing, since panelNamed() looks it up. On other devices it stays null and the
    // colours of "LeftBar" are dropped.
    if (DeviceDescription::sharedDeviceDescription().isPad())
        master_ = std::make_unique<MasterViewPanel>(rootFilePath_, &common_);

    // Where Color elements go at the moment; while it is null they are skipped. The end of an
    // inner Panel clears it too, so the outer one gets nothing after that.
    ListThemePanel *panel = nullptr;
    const auto error = parseSkinXml(
        listFile,
        [&](const SkinElement &element) {
            if (element.name() == u"View")
                readView(element);
            else if (element.name() == u"Panel")
                panel = panelNamed(element.text("ID"), panel);
            else if (element.name() == u"Color" && panel)
                readColor(element, *panel);
        },
        [&] { panel = nullptr; });
    if (!error.isNull())
        warn("The colours of the skin \"%\": %", {themeName, error});

    // The order counts: SkinColors::of() reads the common panel and the mask, so both need their
    // defaults before the ground is taken.
    common_.fillUndefinedColors();
    if (!backgroundColor_.isValid())
        backgroundColor_ = Qt::white;
    common_.setSkinGround(SkinColors::of(*this).ground);
}

// A View without StatusBar gives Light, while a file without a View keeps the member's default,
// Dark.
void ThemeDescription::readView(const SkinElement &view) {
    statusBarStyle_ = view.statusBarStyle();
    backgroundColor_ = view.color("BackgroundMaskColor");
    // At 99 the picture still counts as showing through, at 100 no longer.
    backgroundForAll_ = alphaWithSkinSyntaxText(view.text("BackgroundMaskColor")) < 100;
}

ListThemePanel *ThemeDescription::panelNamed(const QString &id, ListThemePanel *otherwise) {
    const std::pair<QStringView, ListThemePanel *> panels[] = {
        {u"Common", &common_},   {u"Home", &home_},          {u"TopBar", &topBar_},
        {u"SubBar", &subBar_},   {u"Card", &card_},          {u"SongListItem", &songListItem_},
        {u"PlayBar", &playBar_}, {u"LeftBar", master_.get()}};
    for (const auto &[name, panel] : panels)
        if (name == id)
            return panel;
    // An unknown ID keeps the panel that is open, so an unknown Panel inside a known one adds its
    // colours to that. Outside a panel this is null.
    return otherwise;
}

UIImage ThemeDescription::backgroundImage() const {
    // Without a folder the path would be "/background.jpg", at the root of the file system.
    return rootFilePath_.isEmpty() ? UIImage() : UIImage::fromFile(rootFilePath_ + "/background.jpg");
}

UIImage ThemeDescription::backgroundThumbnail() const {
    if (rootFilePath_.isEmpty())
        return {};
    const auto preview = UIImage::fromFile(rootFilePath_ + "/background_preview.jpg");
    // A skin without a readable preview falls back on its full picture.
    return preview.isNull() ? backgroundImage() : preview;
}

UIImage ThemeDescription::musicCircleSeperatorLineHighlightedImage() const {
    return ThemeUtil::imageForList("line_vert", rootFilePath_);
}

void setActiveTheme(UIView &view, const ThemeDescription &theme) {
    view.setBackground(theme.backgroundColor());
    view.setNeedsDisplay();
}
