#include "account/AccountFixture.h"
#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/JoinEffectSettings.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "foundation/network/ReplyEntry.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "library/records/ConcreteMediaItem.h"
#include "platform/core/Home.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/PropertyList.h"
#include "playback/player/AuMusicPlayer.h"
#include "stand-in/EffectPaths.h"
#include "support/TaggedSong.h"

#include <QCryptographicHash>
#include <random>

namespace {

// Songs 1001 and 1002 have effects that many like, 1005 has none.
class CloudEffectsTest : public AccountFixture {
protected:
    CloudEffectsTest() {
        qputenv("ORVAN_AUDIO", "silent");
        prepareEffectSettings();
    }
    // prepareEffectSettings() has to follow each relaunch, as it did in the constructor, before a
    // test looks at the effects again.
    void startAgain() {
        relaunch();
        prepareEffectSettings();
    }

    static TAEffectManager &manager() { return TAEffectManager::sharedInstance(); }
    static TAEqualizerPresetsManager &equalizer() { return TAEqualizerPresetsManager::sharedInstance(); }
    // Reads the strength that the effect itself holds, not the value stored for the knob; the two
    // can differ, because a small change of the knob is not sent on.
    static int bass() { return AudioEffectManager::createBassBoostAudioEffect()->audioEffect().GetPreset(1); }
    static void setBass(int value) {
        AudioEffectManager::createBassBoostAudioEffect()->setAudioEffect(value);
    }
    stand_in::CloudEffects &cloud() { return service.state<stand_in::CloudEffects>(); }

    // The row is 0 and the online id positive, so EffectSong::of() gives minus the id as the local
    // id. That is why the tests unbind song 1001 with -1001.
    static MediaItemPtr onlineSong(int id) {
        const auto song = std::make_shared<MediaItem>();
        song->setItemWithId(0, LocationType::Online, QString("Song %1").arg(id), "Singer", {});
        song->setPersistentID(id);
        return song;
    }
    // Settling waits for a reply of the service too, so a query made at this start is answered
    // before the next one.
    static void begins(int id) {
        Notices::PlayItemChanged.post(onlineSong(id));
        Notices::OtherItemPlays.post(onlineSong(id));
        settle();
    }
    // Only the bass differs from a flat effect, so reading bass() is enough to tell whose effect
    // is sounding; the nickname shows up as the provider.
    static TAEffectItem effectFor(int id, int strength) {
        return {.audioEffect = {.eq = flatLevels(), .bass = strength},
                .song = EffectSong::of(*onlineSong(id)),
                .nickname = "Ben"};
    }
    qsizetype queries() const { return service.calls("/public/").size(); }
};

TEST_F(CloudEffectsTest, ASongIsKnownByItsOnlineIdElseByItsRow) {
    // Each case gives type, row and persistent id, then the expected local and online ids. A
    // positive persistent id counts for online and home-relative songs and becomes the negative
    // local id, as 55 becomes -55. Otherwise the row is used, so a library song keeps row 7 in
    // spite of its 55, and a negative row gives 0, which means no song.
    const std::tuple<LocationType, int, qint64, int, int> cases[] = {
        {LocationType::Online, 0, 12345, -12345, 12345}, {LocationType::HomeRelative, 7, 55, -55, 55},
        {LocationType::HomeRelative, 7, -3, 7, 0},       {LocationType::MediaLibrary, 7, 55, 7, 0},
        {LocationType::AbsolutePath, -2, 0, 0, 0},
    };
    for (const auto &[type, row, persistentId, local, online] : cases) {
        MediaItem song;
        song.setItemWithId(row, type, {}, {}, {});
        song.setPersistentID(persistentId);
        EXPECT_EQ(EffectSong::of(song), (EffectSong{local, online}));
    }
    // An effect without a song has nothing to be stored under and is refused.
    EXPECT_FALSE(manager().saveEffectLocally({}));
}

TEST_F(CloudEffectsTest, TheFormsOfAnEffect) {
    // The values are picked to show losses: each level differs from its neighbours, the user id
    // needs more than 32 bits, and the song's name contains %1, which chained QString::arg() calls
    // would replace.
    TAEffectItem item{.audioEffect = {.eq = {1, 2, 3, 4, 5, 6, 7, 8, 9, -10},
                                      .bass = 100,
                                      .treble = 200,
                                      .virtualizer = 300,
                                      .reverb = 4,
                                      .balance = -500,
                                      .islimit = true},
                      .style = 3,
                      .song = {-9, 9, "歌 %1", "A&B"},
                      .userId = 1LL << 40,
                      .expPoints = {{"total", 12}},
                      .pickCount = 5};
    const QString sound = item.audioEffect.description();
    EXPECT_TRUE(sound.startsWith(" Bass:100 Treble:200 Virtualizer:300 Reverb:4 Balance:-500"));
    EXPECT_TRUE(
        sound.endsWith(" IsLimit:true Equalizer:{Level0:1,Level1:2,Level2:3,Level3:4,Level4:5,Level5:6,"
                       "Level6:7,Level7:8,Level8:9,Level9:-10,}"));
    // The id is a hash of the names and the sound together, so the text of description() must stay
    // as it is, down to its leading space; another wording would give the same effect another id.
    const QString id =
        QCryptographicHash::hash(("SongName:歌 %1 SingerName:A&B" + sound).toUtf8(), QCryptographicHash::Md5)
            .toHex();
    const auto details = QJsonObject::fromVariantMap(item.audioEffect.equalizerDetailsDictionary());
    const auto known = QJsonDocument::fromJson(R"({"balance":-500,"bass":100,"eq":[1,2,3,4,5,6,7,8,9,-10],
        "islimit":true,"reverb":4,"treble":200,"virtualizer":300})")
                           .object();
    for (const QString &key : known.keys())
        EXPECT_EQ(details[key], known[key]) << key.toStdString();
    const QString values = QJsonDocument(details).toJson(QJsonDocument::Compact);
    EXPECT_EQ(item.effectString(),
              QString(R"({"_id":"%1","audio_effect":%2,"nick_name":"","style":3,"user_id":1099511627776})")
                  .arg(id, values));
    // The upload carries the online id 9 rather than the local -9, and the style 3 goes out as
    // 1000.
    EXPECT_EQ(item.dictionaryForEffrectUploading(), (QMap<QString, QString>{{"_id", id},
                                                                            {"style", "1000"},
                                                                            {"song_id", "9"},
                                                                            {"song_name", "歌 %1"},
                                                                            {"singer_name", "A&B"},
                                                                            {"output", "0"},
                                                                            {"audio_effect", values}}));
    EXPECT_EQ(TAEffectItem::withEffectString(item.effectString()).effectString(), item.effectString());

    // The item had no stored id of its own, so the archive has to write the computed one. The
    // counts are checked apart because effectString() leaves them out.
    const auto bytes = KeyedArchive::toBytes(QVariant::fromValue(std::make_shared<TAEffectItem>(item)));
    const auto back = KeyedArchive::fromBytes(bytes).value<std::shared_ptr<TAEffectItem>>();
    ASSERT_TRUE(back);
    EXPECT_EQ(back->storedId, id);
    EXPECT_EQ(back->effectString(), item.effectString());
    EXPECT_EQ(back->song, item.song);
    EXPECT_EQ(back->pickCount, 5);
    EXPECT_EQ(totalExpPoints(back->expPoints), 12);
}

// Values out of range are brought to the nearest limit when a reply is read, and unusable ones
// fall back to the default. Bass 66036 has to become 1000; cut to 16 bits it would pass for a
// plausible 500. The level 1e30 becomes 1500, the text "3" counts as 3, and null or a list becomes
// 0.
TEST_F(CloudEffectsTest, AStrangersEffectIsCheckedBeforeItIsHeard) {
    const auto read = [](const QByteArray &text) {
        return TAEffectItem::withDictionary(ReplyEntry::fromJson(text).value());
    };
    const auto item = read(R"({"pic": "file:///etc/passwd", "localSongId": 7, "pick_count": -4, "style": 22,
        "audio_effect": {"eq": ["3", -2, 1e30, -9000, null, [], 0, 0, 0, 0], "bass": 66036, "treble": -1,
                         "virtualizer": null, "reverb": 12, "balance": -1e12, "islimit": 1}})");
    const TAEqualizerModel sound{.eq = {3, -2, 1500, -1500, 0, 0, 0, 0, 0, 0},
                                 .bass = 1000,
                                 .reverb = 11,
                                 .balance = -1000,
                                 .islimit = true};
    EXPECT_EQ(item.audioEffect, sound);
    // A picture at a file address is dropped, and a local id is not taken from a reply, since it
    // names a song in this library alone.
    EXPECT_TRUE(item.pic.isEmpty());
    EXPECT_EQ(item.song.localSongId, 0);
    EXPECT_EQ(item.pickCount, 0);
    // Levels count only as a full set; two of them leave the equalizer flat instead of filling the
    // first two bands.
    for (const char *other : {R"({"audio_effect": 5})", R"({"audio_effect": {"eq": [900, 900]}})"})
        EXPECT_EQ(read(other).audioEffect.eq, flatLevels());

    manager().applyEffect(item);
    EXPECT_EQ(TAEqualizerModel::inForce(), sound);
    EXPECT_EQ(equalizer().currentMusicStyle(), UnsavedCustomStyle) << "these are not the levels of style 22";
}

TEST_F(CloudEffectsTest, BoundGoesBeforeCachedBeforeDefault) {
    // This is the user's own strength, to which the sound must return whenever no effect of a song
    // applies.
    setBass(210);
    begins(1001);
    EXPECT_EQ(queries(), 0) << "it is off at first";
    manager().setCloudAudioEffect(true);

    // The first start with the switch on sends the query but keeps the user's sound. The reply
    // goes to the cache and is used from the second start on, which sends no further query.
    begins(1001);
    EXPECT_EQ(bass(), 210) << "the answer holds from the next time on";
    const int chosen = cloud().ofSong["1001"][0]["audio_effect"].toMap()["bass"].toInt();
    begins(1001);
    EXPECT_EQ(bass(), chosen);
    EXPECT_EQ(manager().currentMatchedEffectId(), "effect-1001-0");
    EXPECT_EQ(queries(), 1);

    ASSERT_TRUE(manager().saveEffectLocally(effectFor(1001, 240)));
    startAgain();
    // Two days make the cached effect old, yet the count of queries stays at 1, because a bound
    // effect is found before the cache or the service is considered.
    clock.advance(std::chrono::hours(48));
    begins(1001);
    EXPECT_EQ(bass(), 240);
    EXPECT_EQ(manager().matchedEffectProvider(), "Ben");
    EXPECT_EQ(queries(), 1);
    // This start is the second query. Going from 240 back to 210 stays within one hundred, where
    // setting the knob normally sends nothing, so the return must send the value regardless.
    begins(1005);
    EXPECT_EQ(bass(), 210) << "exactly, within the same hundred too";
    EXPECT_TRUE(manager().matchedEffectProvider().isEmpty());

    // The cached one is old by now, and one that hardly anybody likes doesn't replace it.
    ASSERT_TRUE(manager().unboundSong(-1001));
    cloud().ofSong["1001"] = {{{"_id", "unloved"}, {"nick_name", "x"}, {"pick_count", 1}}};
    // Each start asks again, as the cached effect stays old while the reply with one pick is
    // turned down. The old effect goes on sounding meanwhile.
    for (const int asked : {3, 4}) {
        begins(1001);
        EXPECT_EQ(bass(), chosen);
        EXPECT_EQ(queries(), asked);
    }
    manager().setCloudAudioEffect(false);
    begins(1001);
    EXPECT_EQ(bass(), 210);
}

TEST_F(CloudEffectsTest, AChangeByHandOutlivesTheNextSongsEffect) {
    manager().setCloudAudioEffect(true);
    ASSERT_TRUE(manager().saveEffectLocally(effectFor(1002, 900)));
    // Song 1005 has no effect, so the preset chosen next belongs to the user's own settings, which
    // must be kept before song 1002 puts its levels over them.
    begins(1005);
    equalizer().setCurrentEqualizerName("ROCK");
    begins(1002);
    EXPECT_EQ(equalizer().currentEqualizerValues(), flatLevels());
    startAgain();
    // After a restart no song is playing, so the 900 of song 1002 must not be found among the
    // user's settings.
    EXPECT_EQ(bass(), 0) << "the song's strength would go into the user's next change";
    begins(1005);
    // The preset chosen by hand comes back although another song's effect sounded and a restart
    // lay in between.
    EXPECT_EQ(equalizer().currentEqualizerValues(), equalizer().equalizerValuesArrayByName("ROCK"));
    EXPECT_EQ(TAEqualizerModel::inForce().bass, 0);

    ASSERT_TRUE(manager().resetDefaultEffect());
    startAgain();
    EXPECT_EQ(TAEqualizerModel::inForce(), TAEqualizerModel::defaultEqualizerModel());
}

TEST_F(CloudEffectsTest, ASongWhoseEffectWasTakenOffGetsNoOtherFromTheService) {
    setBass(210);
    manager().setCloudAudioEffect(true);
    // Two starts are needed: the first fetches the effect, the second plays it.
    begins(1001);
    begins(1001);
    ASSERT_TRUE(manager().playsSongsEffect());
    // While a song's effect sounds, the reset takes off that effect and leaves the user's own
    // settings alone, hence the 210.
    ASSERT_TRUE(manager().resetDefaultEffect());
    EXPECT_EQ(bass(), 210);
    startAgain();
    // Two starts again, since an effect wrongly fetched at the first would be heard only at the
    // second.
    for (int time = 0; time < 2; ++time) {
        begins(1001);
        EXPECT_EQ(bass(), 210);
    }
    // Saving for the song that is playing takes effect at once, without another start.
    ASSERT_TRUE(manager().saveEffectLocally(effectFor(1001, 240)));
    EXPECT_EQ(bass(), 240) << "the user may still choose one";
}

// Whatever the user does, in any order, everything sounds as the buttons say.
TEST_F(CloudEffectsTest, WhatSoundsFollowsFromWhatTheUserDid) {
    Reachability::pretend(NetworkStatus::NotReachable); // only the user's own effects
    // Fixed seeds make a failing run repeatable; the message names the seed and the moves that led
    // there.
    for (unsigned seed = 1; seed <= 5; ++seed) {
        std::mt19937 random(seed);
        const auto any = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
        // The model is small: own is what the user set, bound holds the effects of songs, and
        // heard is what must sound now. Song 0 stands for none playing.
        TAEqualizerModel own = TAEqualizerModel::inForce();
        TAEqualizerModel heard = own;
        QMap<int, TAEqualizerModel> bound;
        bool isOn = manager().cloudAudioEffect();
        int song = 0;
        // A bound effect sounds only while the switch is on; in all other cases the user's own
        // does.
        const auto choose = [&] { heard = isOn ? bound.value(song, own) : own; };
        // A change made during a song's effect reaches both models, but only in the member
        // touched. The rest of the song's effect must not leak into the user's settings.
        const auto change = [&](auto member, const auto &value) {
            heard.*member = value;
            own.*member = value;
        };
        QStringList done;
        const std::pair<const char *, std::function<void()>> moves[] = {
            {"song",
             [&] {
                 song = 2001 + any(3);
                 begins(song);
                 choose();
             }},
            {"band",
             [&] {
                 const int band = any(EqualizerBandCount);
                 const int level = heard.eq[band] == 300 ? 0 : 300;
                 equalizer().setEqualizerValue(level, band);
                 own.eq[band] = heard.eq[band] = level;
             }},
            {"preset",
             [&] {
                 equalizer().setCurrentMusicStyle(equalizer().currentMusicStyle() == 22 ? 1 : 22);
                 // The levels are read back from the equalizer, so the model needs no copy of the
                 // presets.
                 change(&TAEqualizerModel::eq, equalizer().currentEqualizerValues());
             }},
            {"bass",
             [&] {
                 // 700 and 720 lie in the same hundred, so the model in force must follow the knob
                 // even where the effect is sent no new strength.
                 setBass(heard.bass == 700 ? 720 : 700);
                 change(&TAEqualizerModel::bass, heard.bass == 700 ? 720 : 700);
             }},
            {"limiter",
             [&] {
                 AudioEffectManager::createPreventingSonicBoomAudioEffect()->setAudioEffect(!heard.islimit);
                 change(&TAEqualizerModel::islimit, !heard.islimit);
             }},
            {"keep", [&] { manager().archiveCurrentEffectAsDefaultEffect(); }},
            {"save",
             [&] {
                 TAEffectItem item = effectFor(song, 0);
                 item.audioEffect = heard;
                 // Saving must fail while no song plays. Otherwise the song gets what is heard
                 // now, including what was changed by hand since it began.
                 ASSERT_EQ(manager().saveEffectLocally(item), song != 0);
                 if (song != 0)
                     bound[song] = heard;
                 choose();
             }},
            {"reset",
             [&] {
                 // One button has two meanings: it removes the song's effect if that is sounding,
                 // else it puts the user's own settings back to the default. The case is settled
                 // before the call, which changes it.
                 const bool isSongs = isOn && bound.contains(song);
                 ASSERT_EQ(manager().playsSongsEffect(), isSongs);
                 ASSERT_TRUE(manager().resetDefaultEffect());
                 if (isSongs)
                     bound.remove(song);
                 else
                     own = TAEqualizerModel::defaultEqualizerModel();
                 choose();
             }},
            {"delete",
             [&] {
                 const int other = 2001 + any(3);
                 // Unbinding succeeds for a song without an effect too, and is heard only if that
                 // song is playing.
                 ASSERT_TRUE(manager().unboundSong(-other));
                 bound.remove(other);
                 if (other == song)
                     choose();
             }},
            {"switch",
             [&] {
                 isOn = !isOn;
                 manager().setCloudAudioEffect(isOn);
                 // The switch alone is followed by a fresh choice so that the playing song changes
                 // at once, not only at the next start.
                 manager().chooseEffectAnew();
                 choose();
             }},
            {"restart",
             [&] {
                 // The user's settings are kept first, as they have to be found again after the
                 // restart; bound effects and the switch survive it as well.
                 manager().archiveCurrentEffectAsDefaultEffect();
                 startAgain();
                 song = 0;
                 choose();
             }},
        };
        for (int move = 0; move < 60; ++move) {
            const auto &[name, act] = moves[any(std::size(moves))];
            done.append(name);
            act();
            ASSERT_EQ(TAEqualizerModel::inForce(), heard) << seed << ": " << done.join(u' ').toStdString();
        }
        // The next seed begins with an empty model, so the bindings are removed, and a song
        // without one is started to let the user's own settings sound.
        for (const int id : {2001, 2002, 2003})
            ASSERT_TRUE(manager().unboundSong(-id));
        begins(2001);
    }
}

TEST_F(CloudEffectsTest, SettingsFromBeforeTheFirstDefaultAreKept) {
    setBass(400);
    // The assertion also proves that the file had been written by now. Without it, the settings
    // found at launch have to be taken as the user's own, or the first song would reset the bass
    // to 0.
    ASSERT_TRUE(QFile::remove(Home::caches() + "/defaultAudioEffect.keyedarchiver"));
    startAgain();
    begins(1005);
    EXPECT_EQ(bass(), 400);
}

TEST_F(CloudEffectsTest, BoundSongsAreListedWithTheirNames) {
    ASSERT_TRUE(manager().saveEffectLocally(effectFor(1001, 100)));
    // Row 77 is accepted when saving, but the list leaves it out, having no names to show for it.
    // The others come with the latest binding first.
    ASSERT_TRUE(manager().saveEffectLocally({.song = {77}})); // no such row
    ASSERT_TRUE(manager().saveEffectLocally(effectFor(1002, 200)));
    const auto bound = manager().allBoundSongInfo();
    ASSERT_EQ(bound.size(), 2);
    EXPECT_EQ(bound[0].song, (EffectSong{-1002, 1002, "Song 1002", "Singer"}));
    EXPECT_EQ(bound[1].audioEffect.bass, 100);

    for (const char *file : {"/a.mp3", "/b.mp3"}) { // of one online song
        writeSong(Home::documents() + file, {file});
        ListManager::sharedListManager().addNewMediaItem(
            ConcreteMediaItem::concreteMediaItemWithFilePath(Home::documents() + file, {}, 1002));
    }
    // Two files now share the online id 1002, yet the binding is listed once, not once for each
    // file.
    EXPECT_EQ(manager().allBoundSongInfo().size(), 2);
    ASSERT_TRUE(manager().unboundSong(-1002));
    // Unbinding also removes the names stored for the song, leaving only the entry of 1001, under
    // its online id.
    EXPECT_EQ(PropertyList::readDictionary(Home::caches() + "/OnlineSongInfo.plist"),
              (QVariantMap{{"1001", QVariantMap{{"EffectsStoreSongTitleKey", "Song 1001"},
                                                {"EffectsStoreArtistNameKey", "Singer"}}}}));
}

TEST_F(CloudEffectsTest, ASongsNamesCannotChangeTheQueryAndOnlyTheNewestSongIsAnswered) {
    TAURLManager client;
    QStringList answered;
    const auto watching = Notices::TADidReceiveEffectForNowPlayingSong.observe(
        [&](const EffectForSong &reply) { answered.append(reply.query.identifier); });
    // The second query for the playing song replaces the first before it is answered, so "old"
    // must never be reported.
    client.downloadEffectForSong({"old", {-1001, 1001}}, 1, TAURLManager::Purpose::NowPlaying);
    // Without an online id the song is looked up by its names. The name carries its own "&size=9",
    // which must arrive as part of the name while the size stays 1.
    client.downloadEffectForSong({"new", {5, 0, "A&size=9 #+", "B"}}, 1, TAURLManager::Purpose::NowPlaying);
    settle();
    EXPECT_EQ(answered, QStringList{"new"});
    EXPECT_EQ(service.calls("/public/query_by_song_info").at(0).query,
              (QMap<QString, QString>{
                  {"song_name", "A&size=9 #+"}, {"singer_name", "B"}, {"page", "1"}, {"size", "1"}}));
}

TEST_F(CloudEffectsTest, EveryRequestEndsInANotification) {
    TAURLManager client;
    int failures = 0;
    QList<TAEffectItem> items;
    const auto failing = Notices::TADidFailToReceiveEffectsNotification.observe([&] { ++failures; });
    const auto receiving = Notices::TADidReceiveEffectsNotification.observe(
        [&](const EffectsPage &page) { items += page.items; });
    const auto ask = [&] {
        client.downloadEffectForSong({"id", {-1001, 1001}}, 20, TAURLManager::Purpose::List);
        settle();
    };
    client.downloadEffectForEffectId("effect-1002-1", {"id", {-1002, 1002}});
    settle();
    ASSERT_EQ(items.size(), 1);
    // The song given with the request is attached to the item, as the caller has to know what the
    // effect is for.
    EXPECT_EQ(items[0].song.localSongId, -1002);

    service.setTrouble(Trouble::Hostile);
    for (int round = 0; round < 10; ++round)
        ask();
    for (const TAEffectItem &item : std::as_const(items)) {
        // Whatever was read from the replies must already lie within the limits of the effects; a
        // value clamped only on applying would differ from the item here.
        manager().applyEffect(item);
        EXPECT_EQ(TAEqualizerModel::inForce(), item.audioEffect);
    }

    // The rounds before may have added failures, so the count starts again. Four kinds of trouble,
    // one refusal and one request without a network make 6, which also rules out two notices for
    // one request.
    failures = 0;
    for (const auto trouble : {Trouble::Failing, Trouble::Cut, Trouble::ErrorPage, Trouble::Refusing}) {
        service.setTrouble(trouble);
        ask();
    }
    service.setTrouble(Trouble::None);
    service.serve("/public/query_by_song_id", stand_in::refusal(2));
    ask();
    ServiceConfiguration::setValue("effects.host", "https://effects.invalid");
    Reachability::pretend(NetworkStatus::NotReachable);
    ask();
    EXPECT_EQ(failures, 6);
}

TEST_F(CloudEffectsTest, OnlyAUserWhoMayShares) {
    // Without a login the binding still succeeds locally; only the sharing falls away, and no
    // request is sent.
    ASSERT_TRUE(manager().bindEffect(effectFor(1005, 100), true));
    manager().fetchUserCloudEffectsInfo();
    settle();
    EXPECT_TRUE(service.calls("/ae/").isEmpty() && service.calls("/user/info").isEmpty());

    logIn();
    ASSERT_TRUE(manager().bindEffect(effectFor(1005, 200), true));
    settle();
    ASSERT_EQ(cloud().ofSong["1005"].size(), 1);

    cloud().mayNotShare.insert(Accounts::Anna);
    manager().fetchUserCloudEffectsInfo();
    settle();
    // The permission and the points must outlast the restart: the next binding succeeds, but the
    // number of uploads remains 1.
    startAgain();
    ASSERT_TRUE(manager().userData());
    EXPECT_EQ(totalExpPoints(manager().userData()->userExpPoints), 160);
    ASSERT_TRUE(manager().bindEffect(effectFor(1005, 300), true));
    settle();
    EXPECT_EQ(service.calls("/ae/create").size(), 1);

    // The answer to Anna's question is nobody else's record.
    manager().fetchUserCloudEffectsInfo();
    // The logout comes before settling, while the question is still open, so the reply arrives
    // when its user is gone and must not be stored.
    user().logout();
    settle();
    EXPECT_FALSE(manager().userData());
}

TEST_F(CloudEffectsTest, TheTokenTravelsSecurelyOrNotAtAll) {
    logIn();
    TAEffectItem item = effectFor(1001, 100);
    // The id has characters with a meaning in an address; the service must get it back as one
    // unchanged id and not as another path.
    item.storedId = "../create?x";
    ASSERT_TRUE(manager().bindEffect(item, false));
    settle();
    EXPECT_EQ(cloud().bound[Accounts::Anna], QStringList{item.storedId});

    // Left empty until a notice comes, so a missing notice is not taken for the code 0.
    std::optional<int> code;
    const auto watching = Notices::TADidReceiveThumbUpResultNotification.observe(
        [&](const ThumbUpResult &result) { code = result.code; });
    ServiceConfiguration::setValue("effects.host", "http://effects.invalid");
    manager().thumbUpForEffectId("effect-1001-0");
    // Checked before settling, because a request that had already ended would no longer be in the
    // queue. The caller still gets its notice, with code 0.
    EXPECT_TRUE(HttpQueue::shared().requests().isEmpty());
    settle();
    EXPECT_EQ(code, 0);
}

} // namespace
