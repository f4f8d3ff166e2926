#include "evidence/review/signature.h"

#include "core/context_fixture.h"
#include "domain/services/restore_listener.h"
#include "evidence/review/approved_elsewhere.h"
#include "evidence/review/fingerprint.h"

#include <future>

namespace vellamor::evidence
{

namespace
{

class Keychain final : public SecretStore
{
public:
    void set(const std::string& name, const std::string& secret, const Patience& patience) override
    {
        require_open();
        store.set(name, secret, patience);
    }

    std::optional<std::string> get(const std::string& name, const Patience& patience) override
    {
        require_open();
        return store.get(name, patience);
    }

    bool has(const std::string& name, const Patience& patience) override { return store.has(name, patience); }

    void remove(const std::string& name, const Patience& patience) override { store.remove(name, patience); }

    std::string_view backend_id() const override { return "os-keychain"; }

    std::atomic<bool> is_locked = false;

private:
    void require_open() const
    {
        if (is_locked)
            throw AppError(ErrorCode::UNSUPPORTED, "El llavero está bloqueado.");
    }

    MemoryStore store;
};

class SignatureTest : public testing::Test
{
protected:
    ReviewEvent signed_event(const std::string& id)
    {
        ReviewEvent event = {.id = id, .piece_id = "p", .reviewer_name = "Ana"};
        event.signature = review_signature(keys.get(), event);
        store::save(context, event);
        return event;
    }

    const TemporaryFolder folder;
    const std::shared_ptr<Keychain> keychain = std::make_shared<Keychain>();
    AppContext context{{.data_dir = folder.path(), .secrets = keychain}};
    SigningKeys keys{context};
    const std::filesystem::path file = folder.path() / "revision-firma.key";
};

}

TEST_F(SignatureTest, KeyLiesInTheKeychain)
{
    const ReviewEvent event = signed_event("1");
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_TRUE(SigningKeys(context).have_signed(event));
    ReviewEvent forged = event;
    forged.reviewer_name = "Eva";
    EXPECT_FALSE(keys.have_signed(forged));

    // Nobody can tell now, and nothing is made that would void what was signed.
    keychain->is_locked = true;
    EXPECT_THROW(keys.have_signed(event), AppError);
    EXPECT_THROW(keys.get(), AppError);
    EXPECT_FALSE(std::filesystem::exists(file));
    keychain->is_locked = false;
    EXPECT_TRUE(keys.have_signed(event));
}

TEST_F(SignatureTest, FileStandsInForALockedKeychain)
{
    keychain->is_locked = true;
    const ReviewEvent event = signed_event("1");
    EXPECT_EQ(std::filesystem::status(file).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    EXPECT_TRUE(keys.have_signed(event));
    keychain->is_locked = false;
    EXPECT_TRUE(keys.have_signed(event));
    EXPECT_TRUE(keys.have_signed(signed_event("2")));
    EXPECT_FALSE(keychain->has("evidence.review_signing_key", {}));
}

TEST_F(SignatureTest, OthersAreToldWithoutAKeychainAfterARestore)
{
    keychain->is_locked = true;
    const auto here = std::make_shared<SigningKeys>(context);
    offer_signatures(here);
    context.services.find<RestoreListener>()->before_restore(context.database);
    const ReviewEvent foreign = {.id = "1", .piece_id = "p", .signature = "de otro equipo"};
    store::save(context, foreign);
    EXPECT_FALSE(here->have_signed(foreign));
    EXPECT_TRUE(here->have_signed(signed_event("2")));
}

TEST_F(SignatureTest, FirstOnesAtOnceGetOneKey)
{
    std::vector<std::future<std::string>> made;
    for (int count = 0; count < 8; ++count)
        made.push_back(std::async(std::launch::async, [this] { return keys.get(); }));
    std::set<std::string> different;
    for (auto& key : made)
        different.insert(key.get());
    EXPECT_EQ(different.size(), 1);
}

// If one of these bytes changes, everything that was ever signed is void.
TEST(ReviewFingerprint, KeepsItsBytes)
{
    const ContentPiece piece = {
        .id = "p1", .kind = PieceKind::LONG_VIDEO_HORIZONTAL, .title = "«Sal» \"5\" %\n"};
    const std::optional<Script> script =
        Script{.scenes = {{.blocks = {{.text = " Menos sal.\t"}, {.text = " "}, {.text = "Más\u001fagua"}}}}};
    const std::optional<EditDecisionList> edl =
        EditDecisionList{.id = "e1",
                         .aspect = AspectPreset::VERTICAL9X16,
                         .tracks = {{.id = "t",
                                     .kind = EdlTrackKind::VIDEO,
                                     .name = "Vídeo",
                                     .items = {{.id = "i",
                                                .timeline = {0, 5},
                                                .kind = MediaItem{.session_id = "s",
                                                                  .track_id = "c",
                                                                  .source = {1, 6},
                                                                  .crop = NormRect{0.25, 0, 0.5, 1}}},
                                               // What the program knows of a subtitle, nobody signs.
                                               {.id = "j",
                                                .timeline = {0, 5},
                                                .kind = SubtitleItem{.text = "Sal",
                                                                     .heard = std::vector<Word>{{"Sol"}},
                                                                     .needs_manual_review = true}}}}}};
    const std::vector<Claim> claims = {
        {.id = "c2", .media_time_range = TimeRange{1, 2}, .text = "Dos", .kind = ClaimKind::OPINION},
        {.id = "c1",
         .text = "Uno",
         .links = {{"s1", "q1", EvidenceRelation::CONTEXT, 3}, {"s2", {}, EvidenceRelation::SUPPORTS, 1}},
         .status = ReviewStatus::VERIFICADO}};
    const std::vector<ReviewFinding> findings = {{.id = "COI_DISCLOSURE_REQUIRED:x", .resolved = true}};
    const std::vector<SignedDeck> decks = {{.deck_id = "d1", .content_hash = "ab"}};
    EXPECT_EQ(
        content_fingerprint({piece, script, edl, claims, findings, decks, {}}),
        R"(["p1","LONG_VIDEO_HORIZONTAL","«Sal» \"5\" %\n","Menos sal.\n\nMás\u001fagua","[\"e1\",)"
        R"([{\"id\":\"t\",\"kind\":\"VIDEO\",\"name\":\"Vídeo\",\"items\":[{\"id\":\"i\",)"
        R"(\"timeline\":{\"start_ns\":0,\"end_ns\":5},\"kind\":{\"type\":\"MEDIA\",)"
        R"(\"session_id\":\"s\",\"track_id\":\"c\",\"source\":{\"start_ns\":1,\"end_ns\":6},)"
        R"(\"crop\":{\"x\":0.25,\"y\":0.0,\"w\":0.5,\"h\":1.0},\"placement\":null,\"shape\":null,)"
        R"(\"gain_db\":0.0,\"muted\":false},\"enabled\":true},{\"id\":\"j\",\"timeline\":{\"start_ns\":0,)"
        R"(\"end_ns\":5},\"kind\":{\"type\":\"SUBTITLE\",\"text\":\"Sal\"},\"enabled\":true}],\"muted\":false,\"locked\":false,)"
        R"(\"hidden\":false}],\"VERTICAL9X16\",true]",[["c1","Uno","FACTUAL","VERIFICADO",[["s1",3,)"
        R"("CONTEXT","q1"],["s2",1,"SUPPORTS",null]],null],["c2","Dos","OPINION","NO_EVALUADO",[],)"
        R"({"end_ns":2,"start_ns":1}]],[["COI_DISCLOSURE_REQUIRED:x",true]],{"decks":[["d1","ab"]]}])");
    EXPECT_EQ(content_fingerprint({piece, {}, {}, {}, {}, {}, {}}),
              R"(["p1","LONG_VIDEO_HORIZONTAL","«Sal» \"5\" %\n",null,null,[],[]])");
    const ContentPiece carousel = {.id = "p2", .kind = PieceKind::CAROUSEL};
    const std::optional<Script> slides =
        Script{.scenes = {{.blocks = {{.kind = ScriptBlockKind::HOOK, .text = "Sal"}, {.text = " Menos. "}}},
                          {.blocks = {{.text = "Más agua"}}}}};
    const std::string first = R"(["p2","CAROUSEL","","Sal\n\nMenos.\n\nMás agua",null,[],[])";
    EXPECT_EQ(first_fingerprint({carousel, slides, {}, {}, {}, {}, {}}), first + "]");
    EXPECT_EQ(content_fingerprint({carousel, slides, {}, {}, {}, {}, {}}),
              first + R"(,{"units":[["SLIDE","Sal","Menos."],["SLIDE","","Más agua"]]}])");
    EXPECT_EQ(content_fingerprint({piece, {}, {}, {}, {}, {}, {"Honorarios.", "Acciones."}}),
              R"(["p1","LONG_VIDEO_HORIZONTAL","«Sal» \"5\" %\n",null,null,[],[],)"
              R"({"interests":["Acciones.","Honorarios."]}])");
    EXPECT_EQ(
        review_signature("0123456789abcdef0123456789abcdef", {.piece_id = "p1",
                                                              .reviewer_name = "Ana Gil",
                                                              .decision = ReviewDecision::CHANGES_REQUESTED,
                                                              .note = "No cuenta",
                                                              .content_hash = "00ff",
                                                              .signed_at = "2026-03-01T09:30:00Z"}),
        "01bae39a545af7c6f1e83005b5968eea4ea09e203f8888437cde68491551f809");
}

}
