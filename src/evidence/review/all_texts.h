#pragma once

#include "domain/records/arguments.h"
#include "evidence/review/reviewing.h"

// The whole text that leaves with a piece, for whoever answers for it.
namespace vellamor::evidence
{

struct MarkedSentence {
    // With what stands before it since the last one.
    std::string text;
    // It didn't leave when the piece was signed last.
    bool is_new = false;
};
RECORD(MarkedSentence, text, is_new)

struct LeavingLine {
    LeavingPart part{};
    std::vector<MarkedSentence> sentences;
    // Of the source, the declared interest or the element.
    std::string id;
    std::optional<std::string> deck_id;
    std::uint32_t slide_number = 0;
    std::int64_t at_ns = 0;
    std::optional<TimeRange> recorded;
};
RECORD(LeavingLine, part, sentences, id, deck_id, slide_number, at_ns, recorded)

// It backs what the text says, but no reader is told of it.
struct UnnamedSource {
    std::string id;
    std::string reference;
};
RECORD(UnnamedSource, id, reference)

struct WholeText {
    std::vector<LeavingLine> lines;
    std::vector<UnnamedSource> unnamed_sources;
    // What left when the piece was signed last, and doesn't any more.
    std::vector<std::string> gone;
};
RECORD(WholeText, lines, unnamed_sources, gone)

WholeText whole_text(AppContext& context, const PieceArg& args);

struct NameSourcesArgs {
    std::string piece_id;
    std::vector<std::string> source_ids;
};
RECORD(NameSourcesArgs, piece_id, source_ids)

// They become references of the text, without backing anything else than before.
WholeText name_sources(AppContext& context, const NameSourcesArgs& args);

// Kept with a signature, so that the next one tells what is new.
void keep_signed_sentences(Transaction& transaction, const ReviewEvent& event, const Reviewed& reviewed);

}
