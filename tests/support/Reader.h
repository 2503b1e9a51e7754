/*
 * Lets a test find, press and read things through Qt's accessibility interfaces, and records what
 * a listener is told meanwhile. Each search starts at window(), which makes a frame first, and
 * then goes down the tree of children. Presses go through the action interface and are followed by
 * a wait, so that the next search meets the result. Events arrive in hear(), which fills heard and
 * nameless for the test to compare.
 */
#pragma once

#include "platform/ui/accessibility/ScreenReader.h"
#include "support/Hand.h"

#include <QMetaEnum>

// Uses a window the way a screen reader does, by the names of things:
//     reader.press("播放");
//     EXPECT_EQ(reader.value("音量"), 40);
// A part of the name is enough.
class Reader {
public:
    Reader(UIWindow &window, Hand &hand) : window_(window), hand_(hand) {
        ScreenReader::setListener([this](QAccessibleEvent &event) {
            if (auto *thing = event.accessibleInterface())
                hear(event, *thing);
        });
    }
    // The listener holds this object's address, so it has to go before the object does.
    ~Reader() { ScreenReader::setListener({}); }

    QStringList heard;    // notices, and the names of what it was told of
    QStringList nameless; // where it was sent though that has no name

    // The interfaces that come from here and from the searches belong to Qt: don't delete them,
    // and don't keep them longer than the things they describe.
    QAccessibleInterface *window() {
        window_.composer().makeFrame();
        return QAccessible::queryAccessibleInterface(&window_.surface());
    }
    // All there is, each before what lies in it.
    std::vector<QAccessibleInterface *> all() {
        // The window itself isn't among them, only what lies in it.
        std::vector<QAccessibleInterface *> found;
        collect(*window(), found);
        return found;
    }
    QAccessibleInterface *find(const QString &name, QAccessible::Role role = QAccessible::NoRole) {
        // The first match wins, and an outer thing comes before its contents. With a short name
        // such as "Play", a "Playlist" that stands earlier is found instead; a role narrows it
        // down.
        for (auto *thing : all())
            if (nameOf(*thing).contains(name) && (role == QAccessible::NoRole || thing->role() == role))
                return thing;
        return nullptr;
    }
    // As the desktop looks for it: it asks each thing that it finds for what lies there in that one.
    QAccessibleInterface *at(QPointF point) {
        // Far more than a window nests. A thing that names itself or an outer one as its child
        // would otherwise keep the loop going for ever.
        constexpr int Deepest = 50;
        // childAt wants places on the screen, so the point is scaled by the window's zoom and then
        // moved by the window's position.
        const auto place = window_.surface().mapToGlobal((point * window_.zoom()).toPoint());
        auto *found = window();
        for (int depth = 0; depth < Deepest; ++depth) {
            // Null means that nothing further in lies there, so the last thing found is the
            // innermost.
            auto *inside = found->childAt(place.x(), place.y());
            if (!inside)
                return found;
            found = inside;
        }
        ADD_FAILURE() << "The search for a thing in \"" << qPrintable(nameOf(*found)) << "\" never ends.";
        return found;
    }
    QStringList names() {
        QStringList names;
        for (auto *thing : all())
            names << nameOf(*thing);
        return names;
    }
    static QString nameOf(QAccessibleInterface &thing) { return thing.text(QAccessible::Name); }
    static const char *roleOf(QAccessibleInterface &thing) {
        return QMetaEnum::fromType<QAccessible::Role>().valueToKey(thing.role());
    }
    static bool canPress(QAccessibleInterface &thing) {
        return thing.actionInterface() &&
               thing.actionInterface()->actionNames().contains(QAccessibleActionInterface::pressAction());
    }

    void press(const QString &name, const QString &action = QAccessibleActionInterface::pressAction()) {
        // A missing name fails the test but doesn't end it; the message lists the names that were
        // there.
        if (auto *thing = find(name))
            press(*thing, action);
        else
            ADD_FAILURE() << "No \"" << qPrintable(name) << "\" among " << qPrintable(names().join(u" | "));
    }
    void press(QAccessibleInterface &thing,
               const QString &action = QAccessibleActionInterface::pressAction()) {
        // The thing must have an action interface; canPress tells whether it has one that can
        // press.
        thing.actionInterface()->doAction(action);
        hand_.wait(400); // until slides and fades are over
    }
    void openMenu(const QString &name) { press(name, QAccessibleActionInterface::showMenuAction()); }

    // What it would say from top to bottom, as NAME.txt beside the picture that Hand::save leaves.
    void save(const QString &name) {
        // Without this variable nothing is written. The folder must exist already, as opening a
        // file doesn't make one.
        const auto folder = qEnvironmentVariable("ORVAN_PICTURES");
        if (folder.isEmpty())
            return;
        QFile file(folder + u'/' + name + ".txt");
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(told(*window(), 0).toUtf8()) > 0);
    }

private:
    void hear(const QAccessibleEvent &event, QAccessibleInterface &thing) {
        if (event.type() == QAccessible::ObjectHide)
            return;
        // Lists may take the focus without a name. For others the entry tells the role and what
        // was heard before, which is empty if nothing was; the empty name still goes into heard
        // below.
        if (event.type() == QAccessible::Focus && thing.role() != QAccessible::List &&
            nameOf(thing).isEmpty())
            nameless << QString("%1 after \"%2\"").arg(roleOf(thing), heard.value(heard.size() - 1));
#if QT_VERSION >= QT_VERSION_CHECK(6, 8, 0)
        // A notice carries its own text, so that is noted in place of the thing's name. Qt has
        // this event only from 6.8 on.
        if (event.type() == QAccessible::Announcement) {
            heard << static_cast<const QAccessibleAnnouncementEvent &>(event).message();
            return;
        }
#endif
        heard << nameOf(thing);
    }
    static QString told(QAccessibleInterface &thing, int depth) {
        const auto state = thing.state();
        // One line for each thing, four spaces deeper for each level, such as: Slider "Volume" 40
        // disabled. All parts go into a single arg call, so a "%1" within a name stays as it is.
        auto all =
            QString("%1%2 \"%3\" %4")
                .arg(QString(4 * depth, u' '), roleOf(thing), nameOf(thing), thing.text(QAccessible::Value));
        for (const auto &[is, word] : {std::pair(bool(state.selected), " selected"),
                                       {bool(state.checked), " on"},
                                       {bool(state.disabled), " disabled"},
                                       {bool(state.offscreen), " offscreen"},
                                       {canPress(thing), " *"}})
            if (is)
                all += word;
        all += u'\n';
        for (int index = 0; index < thing.childCount(); ++index)
            if (auto *child = thing.child(index))
                all += told(*child, depth + 1);
        return all;
    }
    static void collect(QAccessibleInterface &parent, std::vector<QAccessibleInterface *> &found) {
        for (int index = 0; index < parent.childCount(); ++index)
            if (auto *child = parent.child(index)) {
                // Before its own children: find() relies on this order to meet the outer thing
                // first.
                found.push_back(child);
                collect(*child, found);
            }
    }

    UIWindow &window_;
    Hand &hand_;
};
