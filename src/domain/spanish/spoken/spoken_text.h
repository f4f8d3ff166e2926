#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// How spoken words are compared with written ones: subtitles, clips, the editing assistant and the editorial
// rules all ask here.
namespace vellamor::spoken
{

// Small letters and digits without Spanish accents, and nothing else: "¿Qué tal?" becomes "quetal".
std::string plain_letters(std::string_view text);
// The same for each word that has any.
std::vector<std::string> plain_words(std::string_view text);
// Those words with one blank between them.
std::string plain_sentence(std::string_view text);
// Sentences as one text.
std::string joined(const std::vector<std::string>& sentences);

// How it begins, for a message: "«Lo que yo digo…»".
std::string quote(std::string_view text);

// Expects a word as plain_letters gives it. Words of one or two letters are always stop words.
bool is_stop_word(std::string_view folded);

// Counts characters, exactly as they are.
bool within_edit_distance(std::string_view a, std::string_view b, std::size_t limit);
// Whether two words pass for the same one, heard or written with a small difference. Numbers and opposites
// never do, however close they look: "hipertensión" is not "hipotensión".
bool similar_words(std::string_view a, std::string_view b);

// Both expect words as plain_letters gives them. "3", "veinte" and "mitad" are numbers.
bool is_number(std::string_view folded);
// Whether one says the contrary of the other, as "hipertensión" and "hipotensión" or "sube" and "baja" do.
bool are_opposites(std::string_view a, std::string_view b);

// Whether a sentence is over after this text. An ellipsis leaves it open.
bool ends_sentence(std::string_view text);

}
