#pragma once

#include <QString>

// The name and its ending as the name of one file, cut in the name where a file system would refuse it (they
// take 255 bytes, some 80 Chinese characters). There is room left for the "tmp" of a download. The same name
// always gives the same file.
[[nodiscard]] QString fileNameThatFits(const QString &name, const QString &ending = {});

// Whether it names something in a folder: not the folder itself, nor anything outside it.
[[nodiscard]] bool isFileName(const QString &name);

// One dot before it hides a file from its user. More of them are a name: "...And Justice for All".
[[nodiscard]] bool isHiddenName(const QString &name);

// The name with "_" in place of each character that file systems made for other computers refuse: \ * | : ? "
// < > and those that control a terminal.
[[nodiscard]] QString fileNameForAnyDisk(QString name);
// The same only where the folder's disk is such a one.
[[nodiscard]] QString fileNameForDiskOf(const QString &folder, const QString &name);
