/*
 * Publishes the player on the session bus as an MPRIS media player. One plain object carries two
 * adaptors, one for the program and one for the player; the desktop reads their properties and
 * calls their slots. Its commands and seeks go on to the functions in Player. What the program
 * sets goes the other way: the player's adaptor stores it and announces the changed properties.
 * The position is neither stored nor announced that way, but fetched from the player when it's
 * needed.
 */
#include "platform/desktop/NowPlaying.h"

#include "platform/core/Bundle.h"

#include <QDBusAbstractAdaptor>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDir>
#include <QGuiApplication>
#include <QTemporaryFile>
#include <QUrl>

using Command = NowPlaying::Command;

namespace {

const auto ObjectPath = QStringLiteral("/org/mpris/MediaPlayer2");
const auto BusName = QStringLiteral("org.mpris.MediaPlayer2.orvan");

qint64 microseconds(Milliseconds time) {
    return std::chrono::microseconds(time).count();
}
// Cuts off the fraction: 1999 microseconds become 1 millisecond.
Milliseconds fromMicroseconds(qint64 time) {
    return std::chrono::duration_cast<Milliseconds>(std::chrono::microseconds(time));
}

// The program itself, as the desktop asks of every player.
class Application : public QDBusAbstractAdaptor {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.mpris.MediaPlayer2")
    Q_PROPERTY(bool CanQuit READ no)
    Q_PROPERTY(bool CanRaise READ hasWindow)
    Q_PROPERTY(bool HasTrackList READ no)
    Q_PROPERTY(QString Identity READ identity)
    Q_PROPERTY(QString DesktopEntry READ desktopEntry)
    Q_PROPERTY(QStringList SupportedUriSchemes READ none)
    Q_PROPERTY(QStringList SupportedMimeTypes READ none)

public:
    Application(QObject *parent, std::function<void()> show)
        : QDBusAbstractAdaptor(parent), show_(std::move(show)) {}
    bool no() const { return false; }
    // Follows from whether a function to show the window was given; without one, desktopEntry() is
    // empty as well.
    bool hasWindow() const { return static_cast<bool>(show_); }
    QString identity() const {
        return Bundle::information().value(QStringLiteral("CFBundleDisplayName")).toString();
    }
    // Most desktops bring the window to the front by this name.
    QString desktopEntry() const { return show_ ? QGuiApplication::desktopFileName() : QString(); }
    QStringList none() const { return {}; }

public slots:
    void Raise() {
        if (show_)
            show_();
    }
    // Does nothing, in keeping with CanQuit, which is false.
    void Quit() {}

private:
    const std::function<void()> show_;
};

} // namespace

// The player, in the words of the desktop's interface; times there are in microseconds.
class NowPlaying::Interface : public QDBusAbstractAdaptor {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.mpris.MediaPlayer2.Player")
    Q_PROPERTY(QString PlaybackStatus READ playbackStatus)
    Q_PROPERTY(QVariantMap Metadata READ metadata)
    Q_PROPERTY(qlonglong Position READ position)
    Q_PROPERTY(double Rate READ one)
    Q_PROPERTY(double MinimumRate READ one)
    Q_PROPERTY(double MaximumRate READ one)
    Q_PROPERTY(double Volume READ one)
    Q_PROPERTY(bool CanControl READ yes)
    Q_PROPERTY(bool CanGoNext READ hasSong)
    Q_PROPERTY(bool CanGoPrevious READ hasSong)
    Q_PROPERTY(bool CanPlay READ yes)
    Q_PROPERTY(bool CanPause READ yes)
    Q_PROPERTY(bool CanSeek READ hasSong)

public:
    // An adaptor needs an object to sit on. This one is made for the two adaptors alone and owns
    // them both, until leave() deletes it.
    explicit Interface(Player player) : QDBusAbstractAdaptor(new QObject), player_(std::move(player)) {
        new Application(parent(), player_.show);
        auto bus = QDBusConnection::sessionBus();
        // The object is there before the name is claimed, so whoever sees the name appear finds a
        // player behind it.
        bus.registerObject(ObjectPath, parent());
        // A second player on the same desktop has a name of its own.
        name_ = BusName;
        if (!bus.registerService(name_)) {
            // Process 4711 becomes org.mpris.MediaPlayer2.orvan.instance4711.
            name_ += QStringLiteral(".instance%1").arg(QCoreApplication::applicationPid());
            bus.registerService(name_);
        }
    }

    void leave() {
        auto bus = QDBusConnection::sessionBus();
        // The reverse of the constructor's order: the name goes before the object that it leads
        // to.
        bus.unregisterService(name_);
        bus.unregisterObject(ObjectPath);
        // No member may be used after this.
        delete parent(); // with this
    }

    void setSong(const std::optional<Song> &song) {
        // Counts up even when an equal song is set again, so each gets a track id of its own and
        // SetPosition() can tell a request for the former one.
        if (song)
            ++track_;
        song_ = song;
        // The picture and the lyric go before the announcement, because that reads the metadata as
        // it stands at that moment.
        takePictureAway();
        lyric_.clear();
        announce({"Metadata", "CanGoNext", "CanGoPrevious", "CanSeek"});
    }
    void setDuration(Milliseconds duration) {
        if (!song_ || song_->duration == duration)
            return;
        song_->duration = duration;
        announce({"Metadata"});
    }
    void setPicture(const QImage &picture) {
        if (!song_ || picture == picture_)
            return;
        // Drops the former file, which QTemporaryFile deletes from the disk. For a null picture
        // only the announcement is left to do.
        takePictureAway();
        if (!picture.isNull()) {
            // A new name for each: desktops remember the picture of a name.
            pictureFile_ =
                std::make_unique<QTemporaryFile>(QDir::tempPath() + QStringLiteral("/orvan-XXXXXX.jpg"));
            // Another process reads the file by its name, so it must be written out before its
            // address is announced. If a step fails, picture_ stays null and the same picture is
            // tried again the next time it's set.
            if (pictureFile_->open() && picture.save(pictureFile_.get(), "JPG") && pictureFile_->flush())
                picture_ = picture;
            else
                pictureFile_.reset();
        }
        announce({"Metadata"});
    }
    void setLyric(const QString &line) {
        // Without a song the line isn't stored either. Metadata is what changes, since metadata()
        // puts the line where the album would be.
        if (song_ && std::exchange(lyric_, line) != line)
            announce({"Metadata"});
    }
    void setState(State state) {
        if (std::exchange(state_, state) != state)
            announce({"PlaybackStatus"});
    }

    QString playbackStatus() const {
        return state_ == State::Playing  ? QStringLiteral("Playing")
               : state_ == State::Paused ? QStringLiteral("Paused")
                                         : QStringLiteral("Stopped");
    }
    QVariantMap metadata() const {
        // The track id is there even without a song; then it's the path that stands for no track.
        QVariantMap data{{QStringLiteral("mpris:trackid"), QVariant::fromValue(trackId())}};
        if (!song_)
            return data;
        // An unknown value is left out altogether, instead of being sent as an empty text or a
        // length of 0.
        const auto add = [&](const char *key, const QVariant &value, bool known) {
            if (known)
                data.insert(QString::fromLatin1(key), value);
        };
        const auto album = lyric_.isEmpty() ? song_->album : lyric_;
        add("xesam:title", song_->title, !song_->title.isEmpty());
        add("xesam:artist", QStringList(song_->artist), !song_->artist.isEmpty());
        add("xesam:album", album, !album.isEmpty());
        // A song of 215000 milliseconds is announced with 215000000.
        add("mpris:length", microseconds(song_->duration), song_->duration.count() > 0);
        if (pictureFile_)
            add("mpris:artUrl", QUrl::fromLocalFile(pictureFile_->fileName()).toString(), true);
        return data;
    }
    qlonglong position() const { return microseconds(player_.position()); }
    double one() const { return 1; }
    bool yes() const { return true; }
    bool hasSong() const { return song_.has_value(); }

signals:
    void Seeked(qlonglong position);

public slots:
    void Play() { player_.command(Command::Play); }
    void Pause() { player_.command(Command::Pause); }
    void PlayPause() { player_.command(Command::PlayOrPause); }
    void Stop() { player_.command(Command::Stop); }
    void Next() { player_.command(Command::Next); }
    void Previous() { player_.command(Command::Previous); }
    void Seek(qlonglong offset) {
        // The offset counts from the current position and may be negative. At 195000 of 200000
        // milliseconds, an offset of 10000000 microseconds leads to 205000, past the end, and so
        // to the next song. At 4000 an offset of -10000000 leads to -6000, which becomes 0. While
        // the duration is unknown there is no upper limit.
        const auto wanted = player_.position() + fromMicroseconds(offset);
        if (song_ && song_->duration.count() > 0 && wanted >= song_->duration)
            Next();
        else
            player_.seek(std::max(wanted, Milliseconds()));
    }
    // Takes a place in the song, not an offset as Seek() does. The track id matters when a request
    // is still on its way while the song changes: without the comparison it would move the new
    // song.
    void SetPosition(const QDBusObjectPath &track, qlonglong position) {
        // Meant for this song, and within it.
        if (track == trackId() && position >= 0 && song_ && fromMicroseconds(position) <= song_->duration)
            player_.seek(fromMicroseconds(position));
    }
    // Does nothing, as the program names no schemes or file types that it could open.
    void OpenUri(const QString &) {}

private:
    void takePictureAway() {
        pictureFile_.reset();
        picture_ = {};
    }
    // The third song is /org/orvan/song/3.
    QDBusObjectPath trackId() const {
        return QDBusObjectPath(song_ ? QStringLiteral("/org/orvan/song/%1").arg(track_)
                                     : QStringLiteral("/org/mpris/MediaPlayer2/TrackList/NoTrack"));
    }
    // Qt doesn't send PropertiesChanged for an adaptor by itself, so the signal is put together
    // here. The values are read by name with property(): each name must be declared with
    // Q_PROPERTY above, and the new state must be stored before this is called.
    void announce(std::initializer_list<const char *> properties) const {
        QVariantMap changed;
        for (const char *name : properties)
            changed.insert(QString::fromLatin1(name), property(name));
        auto signal =
            QDBusMessage::createSignal(ObjectPath, QStringLiteral("org.freedesktop.DBus.Properties"),
                                       QStringLiteral("PropertiesChanged"));
        // The list at the end is for properties that changed but come without their value; here
        // each brings its own.
        signal << QStringLiteral("org.mpris.MediaPlayer2.Player") << changed << QStringList();
        QDBusConnection::sessionBus().send(signal);
    }

    const Player player_;
    QString name_;
    std::optional<Song> song_;
    State state_ = State::Stopped;
    int track_ = 0;
    std::unique_ptr<QTemporaryFile> pictureFile_;
    QImage picture_; // what it shows
    QString lyric_;
};

NowPlaying::NowPlaying(Player player) : interface_(new Interface(std::move(player))) {}

NowPlaying::~NowPlaying() {
    // The bus object owns the adaptor, so the pointer has to let go of it; otherwise it would be
    // deleted twice.
    interface_.release()->leave();
}

void NowPlaying::setSong(const std::optional<Song> &song) {
    interface_->setSong(song);
}

void NowPlaying::setDuration(Milliseconds duration) {
    interface_->setDuration(duration);
}

void NowPlaying::setPicture(const QImage &picture) {
    interface_->setPicture(picture);
}

void NowPlaying::setLyric(const QString &line) {
    interface_->setLyric(line);
}

void NowPlaying::setState(State state) {
    interface_->setState(state);
}

void NowPlaying::positionJumped() {
    // The position is read here, so the player must already have jumped when this is called.
    emit interface_->Seeked(interface_->position());
}

#include "NowPlaying.moc"
