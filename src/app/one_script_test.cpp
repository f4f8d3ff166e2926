#include "app/backend.h"
#include "core/files.h"
#include "core/json.h"
#include "core/temporary_folder.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/scripts.h"

#include <gtest/gtest.h>

namespace vellamor::app
{

namespace
{

// A script whose sentences rest on a study each, and the texts that are made from it.
class TextsOfOneScript : public testing::Test
{
protected:
    TextsOfOneScript()
    {
        for (const auto& [id, family] : std::vector<std::pair<std::string, std::string>>{
                 {"a", "García"}, {"b", "Müller"}, {"c", "Soto"}})
            store::save(context, SourceRecord{.id = id,
                                              .provider = SourceProvider::PUBMED,
                                              .title = "Trial of " + family,
                                              .authors = {{.family = family}, {.family = "Otro"}},
                                              .year = 2020,
                                              .doi = "10.1/" + id,
                                              .abstract_text = "Fibre lowers cholesterol in adults by 10%.",
                                              .evidence_type = EvidenceType::RANDOMIZED_TRIAL,
                                              .text_availability = TextAvailability::ABSTRACT,
                                              .validation_status = SourceValidationStatus::VALIDATED});
        store::save(context, script);
    }

    Json call(std::string_view method, const Json& arguments)
    {
        return parse_json(backend.router.dispatch(context, method, arguments));
    }

    std::string make(std::string_view kind)
    {
        return std::string(
            call("editorial.publication_create",
                 {{"kind", kind}, {"origin_kind", "SCRIPT"}, {"origin_id", "g"}, {"brief", ""}})
                .at("piece")
                .at("id")
                .as_string());
    }

    Json review(const std::string& piece) { return call("evidence.review_piece", {{"piece_id", piece}}); }

    const TemporaryFolder folder;
    Backend backend{
        {.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>(), .allow_loopback = true}};
    AppContext& context = backend.context;
    const Script script = {
        .id = "g",
        .title = "Cuánta fibra basta",
        .kind = PieceKind::LONG_VIDEO_HORIZONTAL,
        .scenes = {
            {.id = "1",
             .title = "Qué hace la fibra",
             .blocks =
                 {{.id = "p", .text = "La fibra baja el colesterol un 10 %.", .source_ids = {"a"}},
                  {.id = "q", .text = "Comer fibra reduce el riesgo de infarto.", .source_ids = {"b"}}}},
            {.id = "2",
             .title = "Cuidado si:",
             .blocks = {{.id = "r",
                         .text = "La fibra aumenta los gases en 3 de cada 10 personas.",
                         .source_ids = {"c"}}}}}};
};

}

TEST_F(TextsOfOneScript, WhatIsShownBeforeTheSignatureIsWhatLeaves)
{
    for (const std::string_view kind : {"POST_LINKEDIN", "POST_X", "THREAD", "NEWSLETTER", "CAROUSEL"}) {
        const std::string piece = make(kind);
        const Json text = call("editorial.publication_export", {{"piece_id", piece}, {"format", "TEXT"}});
        std::string left(text.at("content").as_string());
        const std::string name(text.at("file_name").as_string());
        std::size_t references = 0;
        const Json whole = call("evidence.whole_text", {{"piece_id", piece}});
        for (const Json& line : whole.at("lines").as_array()) {
            std::string shown;
            for (const Json& sentence : line.at("sentences").as_array())
                shown += sentence.at("text").as_string();
            references += line.at("part") == "REFERENCE" ? 1 : 0;
            const std::size_t place = left.find(shown);
            if (line.at("part") == "TITLE") {
                EXPECT_NE(name.find(shown), name.npos) << kind << ": " << name;
                continue;
            }
            ASSERT_NE(place, left.npos) << kind << ": " << shown << "\n---\n" << left;
            left.erase(place, shown.size());
        }
        EXPECT_EQ(references, 3) << kind;
        // What is left are the program's own lines.
        for (const std::string_view line : text::split(left, '\n'))
            EXPECT_TRUE(line.find_first_not_of("0123456789/. ") == line.npos || line == "Referencias:")
                << kind << ": " << line;
    }
}

TEST_F(TextsOfOneScript, WhatWasConfirmedInOneIsOfferedInTheNext)
{
    const std::string post = make("POST_LINKEDIN");
    const Json found = review(post);
    ASSERT_EQ(found.at("claims").as_array().size(), 3);
    EXPECT_TRUE(call("evidence.claims_known", {{"piece_id", post}}).as_array().empty());
    for (const Json& claim : found.at("claims").as_array()) {
        for (const Json& finding : claim.at("findings").as_array())
            if (finding.at("severity") == "REVIEW")
                call("evidence.claim_finding_resolve", {{"claim_id", claim.at("id")},
                                                        {"finding_id", finding.at("id")},
                                                        {"resolved", true},
                                                        {"note", "Lo dice el estudio."}});
        call("evidence.claim_confirm",
             {{"claim_id", claim.at("id")}, {"confirmed", true}, {"reviewer_name", "Ana"}});
    }
    ASSERT_EQ(review(post).at("status"), "REVISAR");

    const std::string thread = make("THREAD");
    ASSERT_EQ(review(thread).at("claims").as_array().size(), 3);
    const Json known = call("evidence.claims_known", {{"piece_id", thread}});
    ASSERT_EQ(known.as_array().size(), 3);
    EXPECT_EQ(known.at(0).at("place"), "Cuánta fibra basta");
    // Nothing is confirmed by being offered.
    EXPECT_NE(review(thread).at("claims").at(0).at("status"), "VERIFICADO");
    call("evidence.claims_known_confirm", {{"reviewer_name", "Ana"}, {"claims", known}});
    const Json signable = review(thread);
    for (const Json& claim : signable.at("claims").as_array())
        EXPECT_EQ(claim.at("status"), "VERIFICADO");

    // Another passage is other evidence.
    const std::string letter = make("NEWSLETTER");
    const Json claim = review(letter).at("claims").at(0);
    call("evidence.claim_link",
         {{"claim_id", claim.at("id")}, {"source_id", "a"}, {"relation", "PARTIALLY_SUPPORTS"}});
    EXPECT_EQ(call("evidence.claims_known", {{"piece_id", letter}}).as_array().size(), 2);
}

TEST_F(TextsOfOneScript, AVariantThatSaysSomethingElseIsBlockedWhereverOneLooks)
{
    const std::string post = make("POST_LINKEDIN");
    const std::string variant(
        call("editorial.publication_variant_create", {{"piece_id", post}, {"kind", "POST_FACEBOOK"}})
            .at("piece")
            .at("id")
            .as_string());
    const auto blocked = [&] {
        const auto reasons = call("editorial.publication_gate", {{"piece_id", variant}}).at("blocking");
        EXPECT_EQ(reasons, call("evidence.export_clearance", {{"piece_id", variant}}).at("blocking"));
        const Json now = review(variant);
        EXPECT_EQ(now.at("blocking_count"), reasons.as_array().size());
        EXPECT_EQ(now.at("status") == "BLOQUEADO", !reasons.as_array().empty());
        EXPECT_EQ(store::get<ContentPiece>(context, variant).review_status == ReviewStatus::BLOQUEADO,
                  !reasons.as_array().empty());
        return !reasons.as_array().empty();
    };
    EXPECT_FALSE(blocked());
    Json original = call("editorial.publication_get", {{"piece_id", post}});
    store::update<Script>(context, std::string(original.at("script_id").as_string()), [](Script& text) {
        for (Scene& scene : text.scenes)
            for (ScriptBlock& block : scene.blocks)
                if (const std::size_t place = block.text.find("10 %"); place != block.text.npos)
                    block.text.replace(place, 4, "5 %");
    });
    EXPECT_TRUE(blocked());
    call("editorial.publication_variant_explain",
         {{"piece_id", variant}, {"reason", "Son dos estudios distintos."}});
    EXPECT_FALSE(blocked());
}

TEST_F(TextsOfOneScript, ACorrectedSentenceIsToldWhereItStillStands)
{
    const std::string post = make("POST_LINKEDIN");
    const auto changes = [&] {
        return call("editorial.publication_script_changes", {{"piece_id", post}}).at("sentences").as_array();
    };
    EXPECT_TRUE(changes().empty());
    store::update<Script>(context, "g", [](Script& changed) {
        changed.scenes[0].blocks[0].text = "La fibra baja el colesterol un 7 %.";
        changed.scenes[0].blocks[1].text += " Es poca cosa.";
    });
    ASSERT_EQ(changes().size(), 1);
    EXPECT_EQ(changes()[0].at("here"), "La fibra baja el colesterol un 10 %.");
    EXPECT_EQ(changes()[0].at("there"), "La fibra baja el colesterol un 7 %.");
    EXPECT_EQ(call("editorial.publications_behind", Json(boost::json::object())).as_array().size(), 1);
    call("editorial.publication_script_accept", {{"piece_id", post}});
    EXPECT_TRUE(changes().empty());
}

}
