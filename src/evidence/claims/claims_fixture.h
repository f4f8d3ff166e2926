#pragma once

#include "core/context_fixture.h"
#include "core/id.h"
#include "core/store/store.h"
#include "domain/records/claims.h"
#include "domain/records/scripts.h"
#include "evidence/claims/methods.h"
#include "evidence/sources/rules.h"

namespace vellamor::evidence
{

// Scripts, sources and what is claimed with them.
class ClaimsFixture : public ContextFixture
{
protected:
    ClaimsFixture() { register_claims(context, router); }

    // A trial that every service knows.
    SourceRecord save_source(
        const std::string& title, const std::string& abstract_text,
        const std::function<void(SourceRecord&)>& change = [](SourceRecord&) {})
    {
        SourceRecord source = new_source(SourceProvider::PUBMED);
        source.title = title;
        source.abstract_text = abstract_text;
        source.evidence_type = EvidenceType::RANDOMIZED_TRIAL;
        source.validation_status = SourceValidationStatus::VALIDATED;
        source.doi = "10.1000/" + source.id;
        change(source);
        store::save(context, source);
        return source;
    }

    // Each text is a block of its own.
    Script save_script(const std::vector<std::string>& texts, const std::vector<std::string>& source_ids = {})
    {
        Script script = {.id = new_id(), .title = "Guion", .scenes = {{.id = new_id()}}};
        for (const std::string& text : texts)
            script.scenes[0].blocks.push_back(
                {.id = new_id(), .kind = ScriptBlockKind::FREE, .text = text, .source_ids = source_ids});
        store::save(context, script);
        return script;
    }

    void say(Script& script, std::size_t block, const std::string& text)
    {
        script.scenes[0].blocks.at(block).text = text;
        store::save(context, script);
    }

    std::vector<Claim> extract(const Script& script)
    {
        return ask<std::vector<Claim>>("evidence.claims_extract", {{"script_id", script.id}});
    }

    std::vector<Claim> extract(const ContentPiece& piece)
    {
        return ask<std::vector<Claim>>("evidence.claims_extract", {{"piece_id", piece.id}});
    }

    Claim link(const Claim& claim, const SourceRecord& source, const std::string& relation = "SUPPORTS")
    {
        return ask<Claim>("evidence.claim_link",
                          {{"claim_id", claim.id}, {"source_id", source.id}, {"relation", relation}});
    }

    Claim unlink(const Claim& claim, const SourceRecord& source)
    {
        return ask<Claim>("evidence.claim_unlink", {{"claim_id", claim.id}, {"source_id", source.id}});
    }

    Claim confirm(const Claim& claim)
    {
        return ask<Claim>("evidence.claim_confirm",
                          {{"claim_id", claim.id}, {"confirmed", true}, {"reviewer_name", " Dra. Ruiz "}});
    }

    Claim resolve(const Claim& claim, const std::string& finding_id)
    {
        return ask<Claim>("evidence.claim_finding_resolve", {{"claim_id", claim.id},
                                                             {"finding_id", finding_id},
                                                             {"resolved", true},
                                                             {"note", "Comprobado a mano."}});
    }

    template <class Result>
    Result ask(std::string_view method, const Json& arguments)
    {
        return from_json<Result>(router.dispatch(context, method, arguments));
    }

    static std::vector<std::string> texts(const std::vector<Claim>& claims)
    {
        std::vector<std::string> texts;
        for (const Claim& claim : claims)
            texts.push_back(claim.text);
        return texts;
    }

    // What stands in the way of a confirmation.
    static std::vector<std::string> open_rules(const Claim& claim)
    {
        std::vector<std::string> rules;
        for (const ReviewFinding& finding : claim.findings)
            if (!finding.resolved && finding.severity != ReviewSeverity::INFO)
                rules.push_back(finding.rule);
        return rules;
    }
};

}
