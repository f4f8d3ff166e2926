#include "privacy/detector/phone_words.h"

#include "core/text.h"
#include "privacy/detector/word_lists.h"

namespace vellamor::privacy
{

const std::string& phone_words()
{
    static const std::string words =
        text::join(text::split_white_space(find_word_list(word_list_files(), "phone_words")), " | ");
    return words;
}

}
