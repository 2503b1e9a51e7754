#pragma once

#include "platform/ui/window/Application.h"

#include <QColor>
#include <QXmlStreamAttributes>
#include <functional>

// What the two XML files of a skin have in common. They come from outside.

class SkinElement {
public:
    SkinElement(QString name, QXmlStreamAttributes attributes)
        : name_(std::move(name)), attributes_(std::move(attributes)) {}

    const QString &name() const { return name_; }
    bool has(const char *attribute) const { return attributes_.hasAttribute(QLatin1String(attribute)); }
    QString text(const char *attribute) const {
        return attributes_.value(QLatin1String(attribute)).toString();
    }
    QColor color(const char *attribute) const;
    Application::StatusBarStyle statusBarStyle() const;

private:
    QString name_;
    QXmlStreamAttributes attributes_;
};

// Empty when the file is missing, or far larger than a skin has need of.
[[nodiscard]] QByteArray readSkinFile(const QString &path);

// Tells of each element as it begins and of the end of each "Panel", up to the first mistake. Answers what
// that was; null when there is none.
QString parseSkinXml(
    const QByteArray &bytes, const std::function<void(const SkinElement &)> &elementBegins,
    const std::function<void()> &panelEnds = [] {});

// The decimal number that a text begins with, kept within what a screen can hold; 0 when it begins with none.
[[nodiscard]] double leadingNumber(const QString &text);
