#include "privacy/detector/phone_words.h"

#include "core/text.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/word_lists.h"

namespace vellamor::privacy
{

const std::string& phone_words()
{
    static const std::string words =
        text::join(text::split_white_space(find_word_list(word_list_files(), "phone_words")), " | ");
    return words;
}

bool is_called_phone(std::string_view text, std::size_t number)
{
    static const Pattern label("(?i) \\b (?: " + phone_words() +
                               R"( | llam\p{L}* | contact\p{L}* | call | cell ) \b )");
    return label.occurs_in(before(text, number, 40));
}

}
