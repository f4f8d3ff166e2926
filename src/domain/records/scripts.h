#pragma once

#include "domain/records/pieces.h"

namespace vellamor
{

CHOICE(ScriptStatus, DRAFT, APPROVED, ARCHIVED)
CHOICE(ScriptBlockKind, HOOK, CONTEXT, THESIS, EXPLANATION, EVIDENCE_LIMITS, CLOSING, CALL_TO_ACTION, NOTE,
       FREE)

struct PronunciationHint {
    std::string term;
    std::string say_as;
};
RECORD(PronunciationHint, term, say_as)

// A passage that is spoken, or a note that never is.
struct ScriptBlock {
    std::string id;
    ScriptBlockKind kind{};
    std::string text;
    std::vector<std::string> claim_ids;
    std::vector<std::string> source_ids;
    std::optional<std::uint32_t> pause_ms;
    std::vector<PronunciationHint> pronunciation;
};
RECORD(ScriptBlock, id, kind, text, claim_ids, source_ids, pause_ms, pronunciation)

struct Scene {
    std::string id;
    std::string title;
    std::vector<ScriptBlock> blocks;
    double estimated_seconds = 0;
    std::string notes;
};
RECORD(Scene, id, title, blocks, estimated_seconds, notes)

// editor_state belongs to the page's text editor; nothing else looks inside.
struct Script {
    std::string id;
    std::optional<std::string> project_id;
    std::optional<std::string> line_id;
    std::optional<std::string> series_id;
    std::string title;
    PieceKind kind{};
    Audience audience{};
    ScriptStatus status{};
    std::vector<Scene> scenes;
    std::optional<std::string> editor_state;
    std::optional<std::string> variant_of;
    std::uint32_t version = 1;
    double estimated_seconds = 0;
    std::uint32_t word_count = 0;
    std::string created_at;
    std::string updated_at;
};
RECORD(Script, id, project_id, line_id, series_id, title, kind, audience, status, scenes, editor_state,
       variant_of, version, estimated_seconds, word_count, created_at, updated_at)
DOCUMENT(Script)

// The text of every block, notes included, with an empty line between them.
std::string plain_text(const Script& script);
// The same without notes: what others hear or read of it. The page searches it too
// (ui/src/views/escritorio/places.ts).
std::string text_without_notes(const Script& script);

}
