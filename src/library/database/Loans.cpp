#include "library/database/Loans.h"

namespace library {

namespace {

// All whom the song ?1 stands for, also by way of others that are missing themselves.
const QByteArray WithMissing = "WITH RECURSIVE missing(id) AS (SELECT id FROM loan WHERE song = ?1"
                               " UNION SELECT loan.id FROM loan JOIN missing ON loan.song = missing.id) ";
// An aggregate gives one row even when nobody is missing, and plays is NULL then. The updates test
// for that, or they would write NULL into playcount. A time_added of 0 is left out of the minimum,
// else it would pass for the earliest.
const QByteArray TheirRecords =
    " (SELECT sum(playcount) AS plays, max(time_lastplay) AS played, min(nullif(time_added, 0)) AS added"
    " FROM shelved_songinfo WHERE id IN missing) AS theirs ";

// Who stands for the song ?1, be it by way of others.
QByteArray standIn(const QByteArray &first) {
    // UNION drops ids that were met before, so a ring of links comes to an end. The way may lead
    // through songs that are missing themselves; the last SELECT keeps those in songinfo. The
    // first link is read from the given table, the later ones from loan.
    return "WITH RECURSIVE place(song) AS (SELECT song FROM " + first +
           " WHERE id = ?1 UNION SELECT loan.song FROM loan JOIN place ON loan.id = place.song)"
           " SELECT song FROM place WHERE song IN (SELECT id FROM songinfo)";
}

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
      standIn_(database, standIn("loan")),
      nextStandIn_(database, standIn("heir")),
      missingStandIns_(database, "WITH RECURSIVE place(song) AS (VALUES(?1) UNION SELECT loan.song"
                                 " FROM loan JOIN place ON loan.id = place.song AND likeness >= ?2)"
                                 " SELECT song FROM place WHERE song IN (SELECT id FROM shelved_file)"
                                 " AND song NOT IN (SELECT id FROM deleted_song)"),
      evidence_(database,
                "WITH RECURSIVE place(song, likeness) AS (SELECT song, likeness FROM loan WHERE id = ?"
                " UNION SELECT loan.song, loan.likeness FROM loan JOIN place ON loan.id = place.song)"
                " SELECT min(likeness) - " +
                    QByteArray::number(shelf::Judged) + " FROM place"),
      isGuessed_(database, "SELECT 1 FROM heir WHERE id = ? AND " + shelf::IsGuessed),
      family_(database, "SELECT id FROM " + familyOf("?")) {}

void Loans::hide(int song) {
    // The second id is the one that stands for the song, or will do so once it is missing, since
    // the search starts in heir. Both are noted even if they show nothing now, because show() has
    // to look at them after the change. An id of 0 matches nothing.
    for (const int shown : {song, static_cast<int>(nextStandIn_.bind(song).first().value_or(0))}) {
        hidden_.insert(shown);
        if (shows_.bind(shown).first())
            for (Statement &step : hide_)
                step.bind(shown).run();
    }
}

void Loans::show() {
    // The set is emptied before the work, so a second call does nothing. hasToShow_ passes a song
    // that is in the library, has a loan and no row in stand_in; without the last condition, plays
    // would be added twice.
    for (const int song : std::exchange(hidden_, {}))
        if (hasToShow_.bind(song).first())
            for (Statement &step : show_)
                step.bind(song).run();
}

void Loans::end(int missing) {
    if (const int standIn = standInFor(missing); standIn != 0)
        database_.news.areBack.append({standIn, missing});
    hide(missing);
}

void Loans::lend(int missing, int standIn, SongTrace::Evidence evidence) {
    // Whoever stood for it before is missing, too: what goes for that one goes for both, unless the new one
    // tells more of this song alone.
    int lender = missing;
    // Say B stood for A with at least this evidence and is missing now, too: the walk ends at B,
    // and the new song is entered as heir of B. A reaches it by way of B. Where the link from A to
    // B is weaker than the new evidence, the walk stops at A, which gets the new song itself.
    for (missingStandIns_.bind(missing, shelf::Judged + evidence); missingStandIns_.step();)
        lender = missingStandIns_.integer(0);
    if (const int former = standInFor(lender); former != 0)
        database_.news.areBack.append({former, standIn});
    // Both have to be hidden before heir changes, as the steps of hide_ find the lent rows by the
    // old links. The caller has to call show() afterwards.
    hide(lender);
    hide(standIn);
    // Of two songs, only one stands for the other.
    database_.run("WITH RECURSIVE place(song) AS (SELECT song FROM heir WHERE id = ?1"
                  " UNION SELECT heir.song FROM heir JOIN place ON heir.id = place.song)"
                  " DELETE FROM heir WHERE id = ?1 AND ?2 IN place",
                  standIn, lender);
    database_.run("REPLACE INTO heir VALUES(?, ?, ?)", lender, standIn, shelf::Judged + evidence);
}

void Loans::doubt(int missing) {
    if (!isGuessed_.bind(missing).first())
        return;
    hide(missing);
    forget(missing);
}

void Loans::forget(int song) {
    database_.run("DELETE FROM heir WHERE id = ?", song);
}

int Loans::standInFor(int missing) {
    return static_cast<int>(standIn_.bind(missing).first().value_or(0));
}

SongTrace::Evidence Loans::evidenceFor(int missing) {
    // The chain is as good as its weakest link, hence the minimum in evidence_. Likeness is stored
    // with shelf::Judged added, so a value below that comes out under None here.
    if (standInFor(missing) == 0)
        return SongTrace::None;
    // What an older version has found, and nobody doubts, stood in its place or sounded the same.
    const auto evidence = evidence_.bind(missing).first().value_or(0);
    return evidence < SongTrace::None ? SongTrace::Place : static_cast<SongTrace::Evidence>(evidence);
}

QSet<int> Loans::family(int song) {
    QSet<int> family;
    for (family_.bind(song); family_.step();)
        family.insert(family_.integer(0));
    return family;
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

int Loans::shownAs(const Database &database, int missing) {
    static const QByteArray one = standIn("loan");
    return static_cast<int>(database.integer(one, missing).value_or(0));
}

void Loans::keepInList(ListDbOperator &database, int song, int list) {
    // The row is written without its id and so gets a new one. hide_ knows lent rows by an id that
    // is also on the shelf, and thus leaves this one in the list.
    static const QByteArray asItsOwn =
        WithMissing + "REPLACE INTO songinlist(songid, listid, insertedTime, orderNumber)"
                      " SELECT songid, listid, insertedTime, orderNumber FROM songinlist"
                      " WHERE songid = ?1 AND listid = ?2"
                      " AND id IN (SELECT id FROM shelved_songinlist WHERE songid IN missing)";
    database.run(asItsOwn, song, list);
}

} // namespace library
