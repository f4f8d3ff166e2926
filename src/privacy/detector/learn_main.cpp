#include "core/files.h"
#include "privacy/detector/learning.h"

// Learns anew from the marked texts, from the root of the project.
int main()
{
    using namespace vellamor;
    write_file_atomic("src/privacy/detector/words/clues.txt",
                      privacy::learn_clues(privacy::read_marked_texts()));
}
