#include "analysis/clips/marked_talks.h"
#include "core/files.h"
#include "domain/spanish/claims/marked_texts.h"
#include "domain/spanish/rewritings/judgement.h"
#include "domain/spanish/rewritings/single_sentences.h"
#include "domain/spanish/spoken/neighbours.h"
#include "privacy/detector/learning.h"

// Learns anew from the marked texts, from the root of the project.
int main()
{
    using namespace vellamor;
    write_file_atomic("src/domain/spanish/claims/words/clues.txt",
                      claims::lesson_of(claims::read_marked_texts()).learn());
    const auto rewritings = compared::read_marked_rewritings();
    write_file_atomic("src/domain/spanish/rewritings/words/clues.txt",
                      compared::lesson_of(rewritings).learn());
    write_file_atomic("src/domain/spanish/rewritings/words/sentences.txt",
                      compared::lesson_of_sentences(rewritings).learn());
    const std::string neighbours = spoken::lesson_of_neighbours().learn();
    write_file_atomic("src/domain/spanish/spoken/words/clues.txt", neighbours);
    // What misleads is judged by these too.
    spoken::replace_clues(neighbours);
    write_file_atomic("src/domain/spanish/spoken/words/omissions.txt",
                      analysis::lesson_of(analysis::read_marked_passages()).learn());
    write_file_atomic("src/privacy/detector/words/clues.txt",
                      privacy::learn_by_parts(privacy::read_marked_texts()).back());
}
