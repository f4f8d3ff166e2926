#pragma once

#include "evidence/review/reviewing.h"

// The text of a dossier, and the two forms in which it is handed on.
namespace vellamor::evidence
{

enum class BlockKind { TITLE, HEADING, BODY, NOTE, QUOTE };

// A paragraph, without line breaks.
struct DossierBlock {
    BlockKind kind{};
    std::string text;
};

std::vector<DossierBlock> dossier_blocks(Queries& database, const Reviewed& reviewed);

std::string to_pdf(const std::vector<DossierBlock>& blocks, const std::string& title,
                   const std::string& made_at);
std::string to_docx(const std::vector<DossierBlock>& blocks);

}
