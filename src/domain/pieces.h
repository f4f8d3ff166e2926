#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"

// What holds for the fields of a piece wherever they are changed. Tags, dates and the rule for statuses hold
// for projects too.
namespace vellamor::pieces
{

// Posts, threads, newsletters: what leaves as a text.
bool is_publication(PieceKind kind);
// What is watched. All others are read, whatever they were made from.
bool is_video(PieceKind kind);

// Without the white space around it and the "#" before it.
std::string clean_tag(std::string_view typed);
// As the user typed them: what is empty, too long or there already is left out.
std::vector<std::string> clean_tags(const std::vector<std::string>& typed);
// "Sal" and "sal" are the same; accents and other letters count.
bool is_same_tag(std::string_view a, std::string_view b);

// Says which status the piece had before it was archived. Written and read here only: one that somebody types
// counts for nothing.
bool is_archive_mark(std::string_view tag);
std::vector<std::string> without_archive_mark(std::vector<std::string> tags);

// Fails unless the text is a day of the calendar.
std::string normalize_date(std::string_view text);

// Fails for what only a signature or an export gives.
void check_status_change(WorkflowStatus current, WorkflowStatus wanted);

void set_status(ContentPiece& piece, WorkflowStatus wanted);
// The piece remembers its status, and comes back to it.
void archive(ContentPiece& piece);
void restore(ContentPiece& piece);

// For whoever changes what was approved or exported: it has to be reviewed again, also when it comes back
// from the archive.
void end_approval(ContentPiece& piece);
// For whoever has let it leave as final. One whose approval has ended meanwhile stays to be reviewed.
void mark_exported(ContentPiece& piece);

// The editor and the exported files take their title from the edit list.
void rename_edit_lists(AppContext& context, Transaction& transaction, const ContentPiece& piece);

// For good. The text of a publication goes with the last piece that has it.
bool remove(AppContext& context, Transaction& transaction, const std::string& id);

}
