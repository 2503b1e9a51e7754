/*
 * Writes a tagged song and, if there is a picture, opens the file again with TagLib to attach it.
 * The media item is made last, from the finished file. contentsOf answers an empty array both for
 * an empty file and for one that can't be opened.
 */
#pragma once

#include "library/records/ConcreteMediaItem.h"
#include "platform/core/Home.h"
#include "support/TaggedSong.h"

#include <taglib/attachedpictureframe.h>

// "TITLE.mp3" in Documents, with a picture in its tags unless that is empty.
inline MediaItemPtr songWithCover(const TaggedSong &tags, const QByteArray &picture = {}) {
    const QString path = Home::documents() + u'/' + tags.title + ".mp3";
    writeSong(path, tags);
    if (!picture.isEmpty()) {
        TagLib::MPEG::File file(QFile::encodeName(path).constData());
        auto frame = std::make_unique<TagLib::ID3v2::AttachedPictureFrame>();
        frame->setPicture({picture.constData(), unsigned(picture.size())});
        // With true the tag is created if the file has none. It takes over the frame, hence the
        // release.
        file.ID3v2Tag(true)->addFrame(frame.release());
        file.save();
    }
    return ConcreteMediaItem::concreteMediaItemWithFilePath(path, {});
}

inline QByteArray contentsOf(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}
