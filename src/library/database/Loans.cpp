#include "library/database/Loans.h"

namespace library {

namespace {

// All whom the song ?1 stands for, also by way of others that are missing themselves.
const QByteArray WithMissing = "WITH RECURSIVE missing(id) AS (SELECT id FROM loan WHERE song = ?1"
                               " UNION SELECT loan.id FROM loan JOIN missing ON loan.song = missing.id) ";
const QByteArray TheirRecords =
    " (SELECT sum(playcount) AS plays, max(time_lastplay) AS played, min(nullif(time_added, 0)) AS added"
    " FROM shelved_songinfo WHERE id IN missing) AS theirs ";

// The song ?1, the one that stands for it, who stands for that one in turn, and so on.
const QByteArray WithStandIns = "WITH RECURSIVE place(song) AS (VALUES(?1)"
                                " UNION SELECT loan.song FROM loan JOIN place ON loan.id = place.song) ";

} // namespace

Loans::Loans(ListDbOperator &database)
    : database_(database),
      shows_(database, "SELECT 1 FROM stand_in WHERE id = ?"),
      hasToShow_(database, "SELECT 1 FROM loan JOIN songinfo ON songinfo.id = song WHERE song = ?1"
                           " AND NOT EXISTS (SELECT 1 FROM stand_in WHERE id = ?1)"),
      show_(statements(
          database,
          {"INSERT INTO stand_in(id, time_lastplay, time_added, persistent_id)"
           " SELECT id, time_lastplay, time_added, persistent_id FROM songinfo WHERE id = ?1",
           // A row that is lent keeps its id, which tells it from the song's own.
           WithMissing + "INSERT OR IGNORE INTO songinlist(id, songid, listid, insertedTime, orderNumber)"
                         " SELECT id, ?1, listid, insertedTime, orderNumber FROM shelved_songinlist"
                         " WHERE songid IN missing AND listid IN (SELECT id FROM listname)",
           WithMissing +
               "UPDATE songinfo SET playcount = playcount + plays,"
               " time_lastplay = max(time_lastplay, played),"
               " time_added = min(time_added, ifnull(added, time_added)),"
               " persistent_id = ifnull(nullif(persistent_id, 0), ifnull((SELECT max(persistent_id)"
               " FROM shelved_songinfo WHERE id IN missing"
               " AND id IN (SELECT songid FROM shelved_songinlist)), 0)) FROM" +
               TheirRecords + "WHERE songinfo.id = ?1 AND plays IS NOT NULL"})),
      hide_(statements(
          database,
          {WithMissing + "DELETE FROM shelved_songinlist WHERE songid IN missing"
                         " AND listid NOT IN (SELECT listid FROM songinlist WHERE songid = ?1)",
           WithMissing + "DELETE FROM songinlist WHERE songid = ?1"
                         " AND id IN (SELECT id FROM shelved_songinlist WHERE songid IN missing)",
           WithMissing +
               "UPDATE songinfo SET playcount = playcount - plays,"
               " time_lastplay = iif(songinfo.time_lastplay > played, songinfo.time_lastplay,"
               " own.time_lastplay), time_added = own.time_added,"
               " persistent_id = iif(songinfo.persistent_id IN"
               " (SELECT persistent_id FROM shelved_songinfo WHERE id IN missing), own.persistent_id,"
               " songinfo.persistent_id) FROM stand_in AS own," +
               TheirRecords + "WHERE songinfo.id = ?1 AND own.id = ?1 AND plays IS NOT NULL",
           "DELETE FROM stand_in WHERE id = ?1"})),
      standIn_(database, WithStandIns + "SELECT song FROM place WHERE song <> ?1"
                                        " AND song IN (SELECT id FROM songinfo)"),
      isLent_(database, "SELECT 1 FROM loan JOIN last_loan USING(id, song) WHERE id = ?"),
      lastMissing_(database, WithStandIns + "SELECT song FROM place WHERE song NOT IN (SELECT id FROM loan)"
                                            " AND song NOT IN (SELECT id FROM deleted_song)"),
      // Two that have stood for each other and are missing both need another. So does one whose stand-in is
      // deleted, until that is back.
      former_(database, WithMissing + "SELECT song FROM last_loan WHERE id = ?1 AND song <> ?1"
                                      " AND song NOT IN missing AND NOT EXISTS (SELECT 1 FROM loan"
                                      " WHERE id = ?1 AND (loan.song = last_loan.song"
                                      " OR last_loan.song NOT IN (SELECT id FROM songinfo)))"),
      // For whom it has stood. One that is streamed stands for its own file alone.
      returned_(database, "SELECT id FROM last_loan JOIN songinfo USING(id) WHERE song = ? AND type <> 2"),
      forget_(database, "DELETE FROM loan WHERE id = ?") {}

// Only what it shows: anything else would pass for taken off.
void Loans::hide(int song) {
    if (shows_.bind(song).first())
        for (Statement &step : hide_)
            step.bind(song).run();
}

void Loans::show(int song) {
    if (hasToShow_.bind(song).first())
        for (Statement &step : show_)
            step.bind(song).run();
}

void Loans::lend(int missing, int standIn) {
    database_.run(
        "INSERT OR IGNORE INTO last_loan SELECT ?2, song FROM last_loan WHERE id = ?1 AND song <> ?2",
        missing, standIn);
    database_.run("REPLACE INTO last_loan VALUES(?, ?)", missing, standIn);
    move(missing, standIn);
}

void Loans::lendMeanwhile(int missing, int standIn) {
    database_.run("INSERT OR IGNORE INTO last_loan VALUES(?, ?)", missing, standIn);
    move(lastMissingFor(missing), standIn);
}

int Loans::lastMissingFor(int missing) {
    return static_cast<int>(lastMissing_.bind(missing).first().value_or(missing));
}

bool Loans::isLent(int missing) {
    return isLent_.bind(missing).first() && standInFor(missing) != 0;
}

void Loans::resume(int missing) {
    if (const auto standIn = former_.bind(missing).first())
        move(missing, static_cast<int>(*standIn));
    if (const auto returned = returned_.bind(missing).first(); returned && standInFor(missing) == 0)
        move(lastMissingFor(missing), static_cast<int>(*returned));
}

void Loans::move(int missing, int standIn) {
    const int former = release(missing);
    const int furtherStandIn = standInFor(standIn); // if it is missing, too
    const int present = furtherStandIn != 0 ? furtherStandIn : standIn;
    hide(present);
    database_.run("INSERT INTO loan(id, song) VALUES(?, ?)", missing, standIn);
    show(present);
    if (former != 0)
        database_.news.areBack.append({former, present});
}

void Loans::end(int missing) {
    if (const int standIn = release(missing); standIn != 0)
        database_.news.areBack.append({standIn, missing});
}

int Loans::release(int missing) {
    const int standIn = standInFor(missing);
    hide(standIn);
    forget_.bind(missing).run();
    show(standIn);
    return standIn;
}

int Loans::standInFor(int missing) {
    return static_cast<int>(standIn_.bind(missing).first().value_or(0));
}

QList<int> Loans::onlineSongsOf(int standIn) {
    QList<int> songs;
    Statement rows(database_, WithMissing + "SELECT id FROM shelved_songinfo WHERE id IN missing"
                                            " AND persistent_id > 0"
                                            " AND id IN (SELECT songid FROM shelved_songinlist)");
    for (rows.bind(standIn); rows.step();)
        songs.append(rows.integer(0));
    return songs;
}

void Loans::keepInList(ListDbOperator &database, int song, int list) {
    static const QByteArray asItsOwn =
        WithMissing + "REPLACE INTO songinlist(songid, listid, insertedTime, orderNumber)"
                      " SELECT songid, listid, insertedTime, orderNumber FROM songinlist"
                      " WHERE songid = ?1 AND listid = ?2"
                      " AND id IN (SELECT id FROM shelved_songinlist WHERE songid IN missing)";
    database.run(asItsOwn, song, list);
}

} // namespace library
