#pragma once

#include <string_view>

// Which words people know who have never studied medicine.
namespace vellamor::familiar
{

// In any number and gender. Known is what is often said in films ("words/spoken.txt", the most frequent
// first), and what texts for patients use without explaining it ("words/written.txt").
bool is_familiar(std::string_view word);

// Whether a patient may have to ask what it means: "disnea", "warfarina", "EPOC", but neither "síntoma" nor a
// name that nobody has heard.
bool is_technical_term(std::string_view word);

}
