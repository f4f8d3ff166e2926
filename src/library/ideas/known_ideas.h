#pragma once

#include "core/context.h"
#include "domain/records/ideas.h"
#include "library/likeness.h"

namespace vellamor::library
{

// What an idea is recognised by: its own title, and the works that it cites.
struct KnownIdea {
    KnownIdea(const Idea& idea, const std::vector<SourceRecord>& sources);

    bool tells_of(const WorkIdentity& work) const;
    // Whether the work is what came of the preprints on which alone the idea rests.
    bool waits_for(const WorkIdentity& work) const;

    std::string id;
    Title title;
    std::vector<std::string> source_ids;
    std::vector<WorkIdentity> works;
};

// The newest ones first.
std::vector<KnownIdea> known_ideas(Queries& database);

// The idea that tells of the work already.
const KnownIdea* find_idea(const std::vector<KnownIdea>& ideas, const WorkIdentity& work);

// An idea about a work that somebody else has found. What it is for, and why it is proposed, the caller
// knows.
Idea idea_about(const SourceRecord& source, std::string identity_id);

}
