#pragma once

// The numbers are stored.
enum class AllSongsSort { Title = 1081, Artist = 1082, Album = 1083, TimeAdded = 1084 };

// The user's order for the list of all songs, kept in the settings.
struct AllSongsOrder {
    AllSongsSort by = AllSongsSort::Title;
    bool descending = false;

    [[nodiscard]] static AllSongsOrder stored();
    void store() const;
};
