#pragma once

#include <QDateTime>
#include <QVariantMap>
#include <chrono>
#include <memory>

class IncomingFile;
struct OnlineMusicInfoModel;
struct OnlineMusicUrlInfoModel;
class RequestInfo;
using RequestInfoPtr = std::shared_ptr<RequestInfo>;

enum class DownloadState {
    Waiting = 0,
    Paused = 1, // by the user, or with its whole queue
    Started = 2,
    PausedForNetwork = 3,
    Failed = 4,
    Receiving = 5,
    Finished = 6, // with these two a task leaves its list
    Removed = 7,
};

// Why a task failed, where it matters for a new attempt.
enum class DownloadFailure {
    Other = 0,
    AuthenticationNeeded = 1,
    NotWritten = 2,
};

// One download: what is fetched, under which name, and how far it has got. Its holders share it.
class RequestInfo {
public:
    RequestInfo() = default;
    virtual ~RequestInfo() = default;

    DownloadState state = DownloadState::Waiting;
    QDateTime startDate;
    QString urlString;
    QString title;
    QString artist;
    qint64 fileSize = 0;                 // 0 until an answer tells it
    std::chrono::seconds listedLength{}; // 0 when the service's list doesn't tell
    qint64 downloadedFileSize = 0;       // with what earlier attempts brought
    qint64 doubtedFileSize = 0;          // the most that has come when it ended but didn't seem whole
    int tries = 0;                       // in vain, since something came of it or it was begun anew
    bool hasFreshAddress = false;        // since then, too
    QString downProgress;                // "1.50M/3.00M"
    QString mimeType;                    // the file's extension
    QString downloadTaskFrom;            // the title of the list or screen that asked for it
    QVariantMap requestInfoDescription;
    QByteArray validator; // ETag or Last-Modified of the version that the partial file belongs to
    int priority = -1;    // of the manager that has it
    std::shared_ptr<IncomingFile> incoming; // already, until a request takes it over

    // What tells tasks apart: the id, or "-1" and the address while it has none.
    [[nodiscard]] QString requestInfoID() const;
    void setRequestInfoID(const QString &id) { storedId_ = id; }
    [[nodiscard]] QString server() const;
    [[nodiscard]] int songId() const; // at the music service; not above 0 for what comes from elsewhere

    // Made when it is first asked for, and kept; empty when there is nothing to make it of. It never leads
    // out of its folder or gets too long, whatever it is made of or set to.
    [[nodiscard]] QString fileName() const;
    void setFileName(const QString &name, int number = 0); // 2: "name (2).mp3"

    [[nodiscard]] bool isUnderWay() const; // waiting, started or receiving
    [[nodiscard]] bool isMissing() const;  // failed, or asked for again
    [[nodiscard]] DownloadFailure errorCodeForFail() const;
    void setFailure(DownloadFailure failure);
    // Whether a file that begins so is what a server, or a hotel's network, sends in place of the real one.
    [[nodiscard]] virtual bool isErrorPage(const QByteArray &beginning) const;
    [[nodiscard]] virtual qint64 mostBytes() const; // no real file of the kind is larger
    // Whether all of it has come, and may take the place, if it has one yet. It is read through: on any
    // thread, asked of a copy.
    [[nodiscard]] virtual bool isWhole(const QString &file, const QString &place) const;

    [[nodiscard]] virtual RequestInfoPtr copy() const; // of the same kind: each kind has its own
    [[nodiscard]] QString description() const;

    [[nodiscard]] QVariantMap archiveFields() const;
    [[nodiscard]] static RequestInfoPtr fromArchive(const QVariantMap &fields);

protected:
    RequestInfo(const RequestInfo &) = default;

    [[nodiscard]] virtual QString makeFileName() const;
    // "id_base.extension"; without a base the address's own file name stands in.
    [[nodiscard]] QString nameWithId(const QString &base, const QString &extension) const;
    void restore(const QVariantMap &fields);

private:
    QString storedId_ = QStringLiteral("-1");
    mutable QString fileName_;
};

// The download of an online song in one quality. Its id is the song's.
class DownloadingMusicRequestInfo : public RequestInfo {
public:
    using Pointer = std::shared_ptr<DownloadingMusicRequestInfo>;

    DownloadingMusicRequestInfo() = default;
    [[nodiscard]] static Pointer create(const OnlineMusicUrlInfoModel &urlInfo,
                                        const OnlineMusicInfoModel &song, const QString &origin);
    [[nodiscard]] static Pointer create(const OnlineMusicUrlInfoModel &urlInfo, const QString &title,
                                        const QString &artist, int songId, const QString &origin);

    // In its description: the quality type of the address that it was made from.
    static constexpr char QualityKey[] = "QualityType";

    [[nodiscard]] bool isErrorPage(const QByteArray &beginning) const override;
    [[nodiscard]] qint64 mostBytes() const override;
    [[nodiscard]] bool isWhole(const QString &file, const QString &place) const override;
    [[nodiscard]] RequestInfoPtr copy() const override;
    [[nodiscard]] static Pointer fromArchive(const QVariantMap &fields);

protected:
    [[nodiscard]] QString makeFileName() const override;
};
