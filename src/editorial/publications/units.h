#pragma once

#include "editorial/publications/records.h"

namespace vellamor::editorial
{

// "Lámina 2": the position counts those of the same role from 0. The page names them in the same way
// (ui/src/views/publicaciones/text/units.ts).
std::string unit_label(PieceKind kind, UnitRole role, std::size_t position);
// Of each unit, as it is called when the text leaves. An empty one stays here, and has no number where others
// follow it.
std::vector<std::string> unit_labels(PieceKind kind, const Units& units);

// Marks that nobody sees are no text.
bool is_blank(std::string_view text);
bool is_blank(const PublicationUnit& unit);
// What belongs to a mail itself, not to its text.
bool is_mail_line(const PublicationUnit& unit);

// What a new publication begins with.
Units default_units(PieceKind kind);

// As units of this kind must be. Refuses only what is too long or too many.
Units checked_units(PieceKind kind, Units units);

// The script's text becomes that of the units. What it knows of them besides stays.
void write_units(PieceKind kind, Script& script, const Units& units);

// Whether readers would notice: ids and roles don't count.
bool units_differ(const Units& a, const Units& b);

// Headings and texts, with an empty line between them.
std::string joined_text(const Units& units);
// Each once, in the order in which they are first cited.
std::vector<std::string> cited_ids(const Units& units);
void cite(PublicationUnit& unit, const std::string& source_id);
void cite(Units& units, const std::vector<std::string>& source_ids);

// "Mira este vídeo": whoever reads the text hasn't got it.
bool speaks_of_video(std::string_view text);

// A sentence of a paragraph, without the white space around it.
struct SentencePiece {
    std::string text;
    // It stood on a line of its own.
    bool begins_line = false;
};

std::vector<SentencePiece> sentence_pieces(std::string_view paragraph);

// Whole sentences, as many as the limit allows. One that is longer stays as it is for the author to shorten,
// or is parted between its words; a figure stays with what it counts.
std::vector<std::string> split_sentences(std::string_view text, std::size_t limit,
                                         bool parts_long_ones = false);
// What an item of a thread ends with, in a line of its own: behind "como máximo: 2", a "1/2" would read as a
// dose.
std::string thread_number(std::size_t index, std::size_t count);
// Whole lines. Without a limit, or within it, the text stays as it is.
std::vector<std::string> split_lines(std::string_view text, std::size_t limit);

}
