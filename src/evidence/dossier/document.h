#pragma once

#include "core/describe.h"
#include "evidence/review/reviewing.h"

// The text of a dossier, and the two forms in which it is handed on.
namespace vellamor::evidence
{

CHOICE(BlockKind, TITLE, HEADING, BODY, NOTE, QUOTE)

// A paragraph, without line breaks.
struct DossierBlock {
    BlockKind kind{};
    std::string text;
};

struct Dossier {
    std::vector<DossierBlock> blocks;
    // What it prints and the piece doesn't say.
    Leaving leaving;
};

Dossier write_dossier(Queries& database, const Reviewed& reviewed);

// Whether it would make no sense at the end of a page: a heading, or a claim without its state.
bool leads_to_next(const std::vector<DossierBlock>& blocks, std::size_t index);

std::string to_pdf(const std::vector<DossierBlock>& blocks, const std::string& title,
                   const std::string& made_at);
std::string to_docx(const std::vector<DossierBlock>& blocks);

}
