#pragma once

#include "core/context.h"
#include "domain/records/ideas.h"
#include "library/likeness.h"

namespace vellamor::library
{

// The ideas that there are, to be asked whether one of them tells of a work already.
class KnownIdeas
{
public:
    struct Known {
        std::string id;
        std::vector<WorkIdentity> works;

        // Whether the work is what came of the preprints on which alone the idea rests.
        bool waits_for(const WorkIdentity& work) const;
    };

    explicit KnownIdeas(Queries& database);

    // Those that were added since it last read, by whomever.
    void read_new(Queries& database);
    void add_work(Known& idea, WorkIdentity work);
    Known* find(const WorkIdentity& work);

private:
    void add(std::string id, std::string_view title, std::vector<WorkIdentity> works);

    std::vector<Known> ideas;
    WorkIndex index;
    std::int64_t last_row = 0;
};

// "Ruiz et al. · Rev Ejemplo · 2021", or what is known of that.
std::string brief_citation(const std::vector<Author>& authors, const std::optional<std::string>& journal,
                           std::optional<std::int32_t> year);

// An idea about a work that somebody else has found. What it is for, and why it is proposed, the caller
// knows.
Idea idea_about(const SourceRecord& source, std::string identity_id);

}
