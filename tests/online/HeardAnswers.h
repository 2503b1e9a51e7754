/*
 * Turns the notices of the online music code into short lines of text, so that a test can compare
 * what was announced with plain strings. The constructor subscribes to a list of notices. When one
 * is posted, its name and a description of its contents are appended to the lines, the overload of
 * describe() being chosen by the type of the contents. take() hands the lines over and starts
 * afresh.
 */
#pragma once

#include "online/OnlineNotices.h"
#include "playback/PlaybackServices.h"

// Every answer of the music service as a line: "GetFMChannelList 70: 6 from 华语流行", "GetPlazaFailed".
class HeardAnswers {
public:
    HeardAnswers() {
        using namespace Notices;
        // A notice added here needs a describe() that accepts its contents, and a list of a new
        // model also a nameOf(); without them this does not compile.
        hear(OMMessage_GetPlaza, OMMessage_GetPlazaFailed, OMMessage_GetSubSongListById,
             OMMessage_GetSubSongListByIdFailed, OMMessage_GetIndexList, OMMessage_GetOnlineListSongsResult,
             OMMessage_GetSingerListByType, OMMessage_GetSingerListByTypeFailed, OMMessage_GetFMRadioList,
             OMMessage_GetFMRadioListFailed, OMMessage_GetFMRadioSongs, OMMessage_GetFMChannelList,
             OMMessage_GetSearchResult, OMMessage_GetSearchResultNotFound, OMMessage_GetSearchAlbumResult,
             MMGetAssociativeWord, OMMessage_GetHotwords, OMMessage_GetHotwordsFailed,
             OMMessage_GetUrlListBySongId, OMMessage_GetUrlListBySongIds, OMMessage_GetSplash,
             OMMessage_GetSplashFailed, OMMessage_GetMVListByListId, OMMessage_GetMVListByListIdFailed,
             OMMessage_OnlyWIFIModeWithoutWIFI, OMMessage_InvalidIP);
    }

    QStringList lines;
    QStringList take() { return std::exchange(lines, {}); }

private:
    // The fold subscribes to the notices one after the other. Each callback holds this, so the
    // object must stay where it is while it listens.
    template <class... Contents>
    void hear(const Notice<Contents> &...notices) {
        (observations_.push_back(notices.observe([this, name = notices.name()](const Contents &content) {
            // OMMessage_GetPlaza becomes GetPlaza; a name without that prefix stays as it is.
            lines.append(QString(name).remove("OMMessage_") + describe(content));
        })),
         ...);
    }

    static QString nameOf(const OnlineMusicInfoModel &song) { return song.song_name; }
    static QString nameOf(const OnlineListPtr &list) { return list->identifier() + ' ' + list->title; }
    static QString nameOf(const MVItemModel &video) { return video.mv_name; }
    static QString nameOf(const OnlineHotwordsModel &hot) { return hot.word; }
    static QString nameOf(const SplashItemModel &item) { return item.label; }
    static QString nameOf(const QString &word) { return word; }

    template <class Model>
    static QString describe(const QList<Model> &models) {
        // Only the first model is named. The empty list is caught beforehand, since first() needs
        // an element.
        return models.isEmpty() ? ": none"
                                : QString(": %1 from %2").arg(models.size()).arg(nameOf(models.first()));
    }
    static QString describe(const OnlineRequest &request) {
        // A tag of 0 leaves no trace in the line.
        return request.tag == 0 ? QString() : QString(" %1").arg(request.tag);
    }
    template <class Model>
    static QString describe(const OnlineAnswer<Model> &answer) {
        // Tag 70, two models and an allpage of 3 give " 70: 2 from ..., 3 pages". The pages are
        // told of a failed answer too, if it has them.
        return describe(answer.userinfo) + (answer.succeeded ? describe(answer.data) : ": failed") +
               (answer.allpage ? QString(", %1 pages").arg(*answer.allpage) : QString());
    }
    static QString describe(const UrlListAnswer &answer) {
        return QString(" %1: %2 files of %3")
            .arg(answer.onlineSongId)
            .arg(answer.url_list.size())
            .arg(answer.song ? answer.song->song_name : "no song");
    }
    // A QMap gives its values in the order of their keys, so the song that gets named is the one
    // with the lowest key.
    static QString describe(const QMap<int, OnlineMusicInfoModel> &songs) { return describe(songs.values()); }
    static QString describe(const SplashAnswer &answer) {
        return describe(answer.data) + QString(", version %1").arg(answer.version);
    }

    // Declared after lines and so destroyed before it: the callbacks' handles go while the list
    // they write to still stands.
    std::vector<Observation> observations_;
};
