#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/records/scripts.h"
#include "domain/records/transcripts.h"

namespace vellamor::editorial
{

struct Paragraph {
    std::string text;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
};

// What was said, parted where the speaker paused or had said enough.
std::vector<Paragraph> paragraphs(const std::vector<TranscriptSegment>& segments);

struct ReuseTranscriptArgs {
    std::string session_id;
    std::optional<std::string> title;
    std::optional<PieceKind> kind;
    std::optional<Audience> audience;
    std::optional<std::int64_t> from_ns;
    std::optional<std::int64_t> to_ns;
};
RECORD(ReuseTranscriptArgs, session_id, title, kind, audience, from_ns, to_ns)

struct ScriptProvenanceRow {
    std::string block_id;
    std::string session_id;
    std::string transcript_id;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
};
RECORD(ScriptProvenanceRow, block_id, session_id, transcript_id, start_ns, end_ns)

struct ReuseResult {
    Script script;
    std::vector<ScriptProvenanceRow> provenance;
    std::vector<std::string> warnings;
};
RECORD(ReuseResult, script, provenance, warnings)

// A script of what was said in a recording, which remembers where each block comes from.
ReuseResult reuse_transcript(AppContext& context, const ReuseTranscriptArgs& args);
std::vector<ScriptProvenanceRow> script_provenance(AppContext& context, const IdArg& script);

}
