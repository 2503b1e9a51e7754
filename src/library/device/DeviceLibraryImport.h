#pragma once

#include "library/device/DeviceMediaLibrary.h"

class ListManager;

// Takes the songs and playlists of the device's own media library into the song library. The playlists become
// lists of the user's, who may add other songs to them.
class DeviceLibraryImport {
public:
    explicit DeviceLibraryImport(ListManager &lists) : lists_(lists) {}

    // Only when the media library has changed since the last import. True when the song library may have.
    bool synchronizeiPodLibrary();
    bool synchronizeIPod();

private:
    void loadIPodPlaylists(const QList<DeviceMediaLibrary::Playlist> &playlists);

    ListManager &lists_;
};

// A fingerprint that changes with the playlist.
[[nodiscard]] quint64 playlistFingerprint(const DeviceMediaLibrary::Playlist &playlist);
