#include "look/Pictures.h"

#include "look/PictureRecipe.h"
#include "platform/core/Bundle.h"
#include "platform/core/Singleton.h"

#include <QFile>
#include <QHash>
#include <map>
#include <mutex>

namespace {

// A row is a name, a tab and a recipe, which goes on in the lines that begin with a tab.
QHash<QString, QString> readRecipes() {
    QFile file(Bundle::pathForResource(QStringLiteral("look/pictures.tsv")));
    QHash<QString, QString> recipes;
    if (!file.open(QIODevice::ReadOnly))
        return recipes;
    QString name;
    for (const auto &line : QString::fromUtf8(file.readAll()).split(u'\n', Qt::SkipEmptyParts)) {
        if (line.startsWith(u'#'))
            continue;
        if (!line.startsWith(u'\t'))
            name = line.section(u'\t', 0, 0);
        recipes[name] += line.mid(line.indexOf(u'\t'));
    }
    return recipes;
}

struct Gallery {
    const QHash<QString, QString> recipes = readRecipes();
    std::recursive_mutex lock; // guards made; a picture may be made of others
    std::map<std::tuple<QString, Pictures::Ground, QString>, UIImage> made; // the last: the language
};

QString bareName(QString name) {
    for (const auto *ending : {u".png", u".jpg", u"@2x"})
        if (name.endsWith(QStringView(ending)))
            name.chop(QStringView(ending).size());
    return name;
}

} // namespace

// The linker is told to look for this name, so that no program is without it.
extern "C" const bool orvanHasPictures = [] {
    UIImage::setSourceOfNamed([](const QString &name) { return Pictures::named(name); });
    return true;
}();

UIImage Pictures::named(const QString &name, Ground ground) {
    auto &gallery = Singleton<Gallery>::get();
    const auto recipe = gallery.recipes.constFind(bareName(name));
    if (recipe == gallery.recipes.constEnd())
        return {};
    const std::lock_guard guard(gallery.lock);
    auto &picture = gallery.made[{recipe.key(), ground, Bundle::language()}];
    if (picture.isNull())
        picture = pictureFromRecipe(*recipe, ground);
    return picture;
}

QStringList Pictures::names() {
    auto names = Singleton<Gallery>::get().recipes.keys();
    names.sort();
    return names;
}
