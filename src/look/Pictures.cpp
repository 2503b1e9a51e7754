#include "look/Pictures.h"

#include "look/PictureRecipe.h"
#include "platform/core/Bundle.h"
#include "platform/core/Singleton.h"

#include <QFile>
#include <QHash>
#include <map>
#include <mutex>

namespace {

struct Row {
    QString recipe;
    QString textKey; // of what it says
};

// A row is a name, a tab and a recipe, which goes on in the lines that begin with a tab.
QHash<QString, Row> readRecipes() {
    QFile file(Bundle::pathForResource(QStringLiteral("look/pictures.tsv")));
    QHash<QString, Row> recipes;
    if (!file.open(QIODevice::ReadOnly))
        return recipes;
    QString name;
    for (const auto &line : QString::fromUtf8(file.readAll()).split(u'\n', Qt::SkipEmptyParts)) {
        if (line.startsWith(u'#'))
            continue;
        if (!line.startsWith(u'\t'))
            name = line.section(u'\t', 0, 0);
        auto &row = recipes[name];
        row.recipe += u' ' + line.section(u'\t', 1, 1);
        if (const auto key = line.section(u'\t', 2); !key.isEmpty())
            row.textKey = key;
    }
    return recipes;
}

struct Gallery {
    const QHash<QString, Row> recipes = readRecipes();
    std::recursive_mutex lock; // guards made; a picture may be made of others
    std::map<std::tuple<QString, Pictures::Ground, QString>, UIImage> made; // the last: the language
};

// The texts that it shows.
QString wordsIn(const QString &recipe) {
    QStringList words;
    for (const auto &layer : recipe.split(u'|'))
        if (const auto parts = layer.simplified().split(u' '); parts[0] == u"text" || parts[0] == u"bold")
            words << Bundle::text(parts.value(1));
    return words.join(u' ');
}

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
        picture =
            pictureFromRecipe(recipe->recipe, ground)
                .saying(recipe->textKey.isEmpty() ? wordsIn(recipe->recipe) : Bundle::text(recipe->textKey));
    return picture;
}

QStringList Pictures::names() {
    auto names = Singleton<Gallery>::get().recipes.keys();
    names.sort();
    return names;
}
