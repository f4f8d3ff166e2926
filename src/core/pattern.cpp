#include "core/pattern.h"

#include "core/error.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <algorithm>
#include <atomic>
#include <bitset>
#include <mutex>

namespace vellamor
{

namespace
{

constexpr std::size_t STACK_AT_FIRST = 32 * 1024;
// Address space only: what a search doesn't touch costs no memory.
constexpr std::size_t STACK_AT_MOST = 64 * 1024 * 1024;
// A search that takes more is given up. Ours need a few steps for each character of the longest texts.
constexpr std::uint32_t STEPS_AT_MOST = 10'000'000;
constexpr std::uint32_t HEAP_KB_AT_MOST = 256 * 1024;

std::string reason(int error)
{
    char text[128];
    pcre2_get_error_message(error, reinterpret_cast<PCRE2_UCHAR*>(text), sizeof text);
    return text;
}

template <class T, void (*release)(T*)>
struct Releaser {
    void operator()(T* object) const { release(object); }
};

template <class T, void (*release)(T*)>
using Owned = std::unique_ptr<T, Releaser<T, release>>;

// What a search needs besides the pattern. Every thread has its own.
struct Workspace {
    Owned<pcre2_match_data, pcre2_match_data_free> match{
        pcre2_match_data_create(std::tuple_size_v<Match>, nullptr)};
    Owned<pcre2_match_context, pcre2_match_context_free> context{pcre2_match_context_create(nullptr)};
    Owned<pcre2_jit_stack, pcre2_jit_stack_free> stack{
        pcre2_jit_stack_create(STACK_AT_FIRST, STACK_AT_MOST, nullptr)};

    Workspace()
    {
        if (!match || !context)
            throw std::bad_alloc();
        pcre2_set_match_limit(context.get(), STEPS_AT_MOST);
        pcre2_set_heap_limit(context.get(), HEAP_KB_AT_MOST);
        // Without a stack of its own a search gets by with 32 KB of the thread's.
        if (stack)
            pcre2_jit_stack_assign(context.get(), nullptr, stack.get());
    }
};

using Code = Owned<pcre2_code, pcre2_code_free>;

Code compile(const std::string& expression, std::uint32_t more_options = 0)
{
    int error = 0;
    std::size_t offset = 0;
    Code code(pcre2_compile(reinterpret_cast<PCRE2_SPTR>(expression.data()), expression.size(),
                            PCRE2_UTF | PCRE2_UCP | PCRE2_EXTENDED | PCRE2_DOLLAR_ENDONLY |
                                PCRE2_MATCH_INVALID_UTF | more_options,
                            &error, &offset, nullptr));
    if (!code)
        throw std::logic_error("patrón no válido " + expression + ": " + reason(error));
    return code;
}

// Where a pattern surely is machine code, pcre2_jit_match saves the checks before each search.
std::optional<Match> match_of(const pcre2_code* code, std::string_view text, std::size_t from,
                              decltype(pcre2_match)* search = pcre2_match)
{
    static thread_local const Workspace workspace;
    const int groups = search(code, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), from,
                              PCRE2_NOTEMPTY, workspace.match.get(), workspace.context.get());
    if (groups == PCRE2_ERROR_NOMATCH)
        return std::nullopt;
    if (groups < 0)
        throw AppError(ErrorCode::UNSUPPORTED, "El análisis local de privacidad no está disponible.")
            .with_detail("pcre2: " + reason(groups));

    const std::size_t* const offsets = pcre2_get_ovector_pointer(workspace.match.get());
    Match match;
    for (int group = 0; group < groups; ++group)
        if (offsets[2 * group] != PCRE2_UNSET)
            match[group] = {offsets[2 * group], offsets[2 * group + 1]};
    return match;
}

// By which two characters a match can begin, so that all other places of a text are passed without a search.
// The engine knows the first one only, and of "madre | hija | …" that excludes little.
class Beginnings
{
public:
    explicit Beginnings(const std::string& expression)
        : code(compile(expression, PCRE2_ANCHORED | PCRE2_NO_START_OPTIMIZE))
    {
        // Before what a search begins with, these want something that isn't there yet.
        static constexpr std::string_view LOOKING_BACK[] = {"(?<=", "\\B", "\\G", "(*"};
        for (const std::string_view sign : LOOKING_BACK)
            if (expression.find(sign) != std::string::npos)
                return;
        // The interpreter would look through the whole text at each place.
        if (pcre2_jit_compile(code.get(), PCRE2_JIT_COMPLETE) != 0)
            return;
        ask();
        tells = !firsts.all();
    }

    // Whether asking for them is quicker than a search.
    bool tell() const { return tells; }

    std::optional<Match> find(std::string_view text, std::size_t from) const
    {
        std::uint8_t place = from > 0 ? PLACES[byte_at(text, from - 1)] : BETWEEN_WORDS;
        // Gathered first, without a branch for each byte, since the processor would often guess wrong.
        std::array<std::uint8_t, 64> beginnings;
        for (std::size_t start = from; start < text.size(); start += beginnings.size()) {
            const std::size_t size = std::min(beginnings.size(), text.size() - start);
            std::size_t count = 0;
            for (std::size_t at = 0; at < size; ++at) {
                const std::uint8_t byte = byte_at(text, start + at);
                beginnings[count] = static_cast<std::uint8_t>(at);
                count += (bytes[byte] & place) != 0;
                place = PLACES[byte];
            }
            for (std::size_t beginning = 0; beginning < count; ++beginning)
                if (const std::size_t at = start + beginnings[beginning]; goes_on(text, at))
                    if (auto match = match_of(code.get(), text, at, pcre2_jit_match))
                        return match;
        }
        return std::nullopt;
    }

private:
    static constexpr std::size_t ASCII = 128;

    // Where a character may stand: behind a letter or a digit, or elsewhere.
    enum Place : std::uint8_t { BETWEEN_WORDS = 1, WITHIN_WORD = 2 };

    // The place behind each byte
    static constexpr auto PLACES = [] {
        std::array<std::uint8_t, 256> places{};
        for (int byte = 0; byte < 256; ++byte)
            places[byte] =
                ('a' <= (byte | 0x20) && (byte | 0x20) <= 'z') || ('0' <= byte && byte <= '9') || byte == '_'
                    ? WITHIN_WORD
                    : BETWEEN_WORDS;
        return places;
    }();

    static std::uint8_t byte_at(std::string_view text, std::size_t at)
    {
        return static_cast<std::uint8_t>(text[at]);
    }

    void ask()
    {
        const Owned<pcre2_match_data, pcre2_match_data_free> data(pcre2_match_data_create(1, nullptr));
        if (!data)
            throw std::bad_alloc();
        // Whether a text can match that goes on behind these characters.
        const auto may_match = [&](std::string_view start, std::size_t from = 0) {
            return pcre2_match(code.get(), reinterpret_cast<PCRE2_SPTR>(start.data()), start.size(), from,
                               PCRE2_PARTIAL_HARD | PCRE2_NOTEMPTY, data.get(),
                               nullptr) != PCRE2_ERROR_NOMATCH;
        };
        // "\b»" only behind a letter
        const auto may_begin = [&](const std::string& start) {
            return may_match(start) || may_match('a' + start, 1);
        };
        bool is_within_words = false;
        for (std::size_t first = 0; first < firsts.size(); ++first) {
            // Of two bytes from the 128th on
            std::string start = first < ASCII ? std::string(1, static_cast<char>(first))
                                              : std::string{static_cast<char>(0xC0 | first >> 6),
                                                            static_cast<char>(0x80 | (first & 0x3F))};
            firsts[first] = may_begin(start);
            if (!firsts[first])
                continue;
            for (std::size_t before = '0'; before < ASCII && !is_within_words; ++before)
                is_within_words =
                    PLACES[before] == WITHIN_WORD && may_match(static_cast<char>(before) + start, 1);
            if (first >= ASCII)
                continue;
            start += ' ';
            for (std::size_t second = 0; second < ASCII; ++second) {
                start.back() = static_cast<char>(second);
                pairs[first * ASCII + second] = may_begin(start);
            }
        }
        for (std::size_t byte = 0; byte < bytes.size(); ++byte) {
            // From 0xC0 on a longer character begins, and below nothing does.
            const bool may_begin = byte < ASCII ? firsts[byte] : byte >= 0xC0;
            bytes[byte] = !may_begin ? 0 : is_within_words ? BETWEEN_WORDS | WITHIN_WORD : BETWEEN_WORDS;
        }
    }

    // Whether a match may begin with the character at this place, given the one that follows it.
    bool goes_on(std::string_view text, std::size_t at) const
    {
        const std::uint8_t byte = byte_at(text, at);
        const std::size_t next = at + 1 < text.size() ? byte_at(text, at + 1) : ASCII;
        if (byte < ASCII)
            return next >= ASCII || pairs[byte * ASCII + next];
        return byte >= 0xC4 || firsts[(byte & 3U) << 6 | (next & 0x3FU)];
    }

    const Code code;
    std::bitset<2 * ASCII> firsts;
    std::bitset<ASCII * ASCII> pairs;
    // At which places each byte may begin one
    std::array<std::uint8_t, 256> bytes{};
    bool tells = false;
};

}

class Pattern::Search
{
public:
    explicit Search(const std::string& expression) : expression(expression), code(compile(expression))
    {
        // Where machine code isn't allowed, the interpreter serves.
        pcre2_jit_compile(code.get(), PCRE2_JIT_COMPLETE);
        std::uint32_t options = 0;
        pcre2_pattern_info(code.get(), PCRE2_INFO_ALLOPTIONS, &options);
        has_one_place = (options & PCRE2_ANCHORED) != 0;
    }

    std::optional<Match> find(std::string_view text, std::size_t from) const
    {
        const Beginnings* const known = has_one_place ? nullptr : beginnings_for(text.size() - from);
        return known ? known->find(text, from) : match_of(code.get(), text, from);
    }

private:
    // To know them costs as much as a search of many pages.
    const Beginnings* beginnings_for(std::size_t size) const
    {
        constexpr std::size_t MUCH = 100'000;
        if (searched.load(std::memory_order_relaxed) < MUCH) {
            searched.fetch_add(size, std::memory_order_relaxed);
            return nullptr;
        }
        std::call_once(is_known, [&] { beginnings.emplace(expression); });
        return beginnings->tell() ? &*beginnings : nullptr;
    }

    const std::string expression;
    const Code code;
    // It begins with "^".
    bool has_one_place = false;
    mutable std::atomic<std::size_t> searched = 0;
    mutable std::once_flag is_known;
    mutable std::optional<Beginnings> beginnings;
};

Pattern::Pattern(const std::string& expression) : search(new Search(expression)) {}

void Pattern::Release::operator()(Search* search) const
{
    delete search;
}

std::optional<Match> Pattern::find(std::string_view text, std::size_t from) const
{
    return search->find(text, from);
}

std::vector<Match> Pattern::find_all(std::string_view text) const
{
    std::vector<Match> matches;
    for (auto match = find(text); match; match = find(text, match->front().end))
        matches.push_back(*match);
    return matches;
}

}
