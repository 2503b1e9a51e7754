/*
 * Keeps the presets as three parallel lists in three files, guarded by one file that holds all
 * three together. write() puts that journal down first, then the three files, and renames the
 * journal to the backup only when all have succeeded. read() therefore takes a journal it finds as
 * the newest state, then the three files if they match, then the backup. restore() also writes
 * back what it is given.
 */
#include "effect-settings/CustomPresets.h"

#include "platform/core/AtomicFile.h"
#include "platform/core/Home.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Values.h"
#include "platform/core/WholeFile.h"

#include <QFile>
#include <QSet>

namespace {

constexpr QStringView NamesFile = u"EqualizerNamesCache.plist";
constexpr QStringView LevelsFile = u"EqualizerValuesCache.plist";
constexpr QStringView StylesFile = u"EqualizerMusicStyleCache.plist";
constexpr QStringView JournalFile = u"EqualizerPresetsJournal.plist";
constexpr QStringView BackupFile = u"EqualizerPresetsBackup.plist";

QString pathOf(QStringView file) {
    return Home::caches() + u'/' + file.toString();
}

struct Lists {
    QVariantList names;
    QVariantList levels;
    QVariantList styles;

    bool agree() const { return names.size() == levels.size() && names.size() == styles.size(); }
};

std::optional<Lists> readCopy(QStringView file) {
    const QVariantList all = PropertyList::read(pathOf(file)).toList();
    // The order is names, levels, styles, as write() puts them. Anything but three lists of one
    // length counts as no copy.
    if (all.size() != 3)
        return std::nullopt;
    const Lists lists{all[0].toList(), all[1].toList(), all[2].toList()};
    return lists.agree() ? std::optional(lists) : std::nullopt;
}

// New presets go to the front, so lists of different lengths match at their ends. A preset without a usable
// style, as older versions stored them, gets the next free one.
QList<EqualizerSetting> presetsOf(const Lists &lists) {
    const qsizetype count = std::min(lists.names.size(), lists.levels.size());
    QList<EqualizerSetting> presets;
    QSet<qlonglong> taken;
    MusicStyle highest = UnsavedCustomStyle;
    for (qsizetype fromEnd = count; fromEnd > 0; --fromEnd) {
        // With 3 names and 2 levels, fromEnd = 2 pairs name 1 with level 0. A shorter list of
        // styles gives an index below 0, for which value() returns an empty entry.
        const auto entry = [fromEnd](const QVariantList &list) { return list.value(list.size() - fromEnd); };
        EqualizerSetting preset{.name = Values::text(entry(lists.names)),
                                .levels = levelsOfStored(entry(lists.levels))};
        if (preset.name.isEmpty())
            continue;
        const qlonglong style = Values::integer(entry(lists.styles));
        // The walk begins with the newest preset, so of two with the same style the newer keeps
        // it.
        if (style > UnsavedCustomStyle && style < INT32_MAX && !taken.contains(style)) {
            taken.insert(style);
            preset.style = static_cast<MusicStyle>(style);
            highest = std::max(highest, preset.style);
        }
        presets.append(preset);
    }
    // Waits for the loop above, as highest must know every style in use: with 1003, none and 1001,
    // the gap becomes 1004.
    for (EqualizerSetting &preset : presets)
        if (preset.style == UnsavedCustomStyle)
            preset.style = ++highest;
    return presets;
}

QList<EqualizerSetting> restore(const Lists &lists) {
    const auto presets = presetsOf(lists);
    CustomPresets::write(presets);
    return presets;
}

} // namespace

QList<EqualizerSetting> CustomPresets::read() {
    if (const auto journal = readCopy(JournalFile))
        return restore(*journal);
    const auto list = [](QStringView file) { return PropertyList::read(pathOf(file)).toList(); };
    const Lists files{list(NamesFile), list(LevelsFile), list(StylesFile)};
    if (files.agree() && !files.names.isEmpty())
        return presetsOf(files);
    // Three empty files may mean that there are no presets or that they were lost: an empty backup
    // confirms the first, a filled one is restored.
    if (const auto backup = readCopy(BackupFile))
        return files.agree() && backup->names.isEmpty() ? presetsOf(files) : restore(*backup);
    return presetsOf(files);
}

bool CustomPresets::write(const QList<EqualizerSetting> &presets) {
    // They belong together: one that nobody could read may hold what the others lack.
    for (const QStringView file : {NamesFile, LevelsFile, StylesFile, JournalFile, BackupFile})
        if (isLeftAlone(pathOf(file)))
            return false;
    Lists lists;
    for (const EqualizerSetting &preset : presets) {
        lists.names.append(preset.name);
        lists.levels.append(QVariant(storedLevels(preset.levels)));
        lists.styles.append(qlonglong{preset.style});
    }
    const QVariantList all{QVariant(lists.names), QVariant(lists.levels), QVariant(lists.styles)};
    if (!PropertyList::write(pathOf(JournalFile), all))
        return false;
    // The journal now holds everything, so a failure here still returns true: it stays in place,
    // and the next read() finishes the work.
    if (PropertyList::write(pathOf(NamesFile), lists.names) &&
        PropertyList::write(pathOf(LevelsFile), lists.levels) &&
        PropertyList::write(pathOf(StylesFile), lists.styles))
        renameOver(pathOf(JournalFile), pathOf(BackupFile));
    return true;
}
