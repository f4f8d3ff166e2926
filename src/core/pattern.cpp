#include "core/pattern.h"

#include "core/error.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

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

}

Pattern::Pattern(const std::string& expression)
{
    int error = 0;
    std::size_t offset = 0;
    code.reset(
        pcre2_compile(reinterpret_cast<PCRE2_SPTR>(expression.data()), expression.size(),
                      PCRE2_UTF | PCRE2_UCP | PCRE2_EXTENDED | PCRE2_DOLLAR_ENDONLY | PCRE2_MATCH_INVALID_UTF,
                      &error, &offset, nullptr));
    if (!code)
        throw std::logic_error("patrón no válido " + expression + ": " + reason(error));
    // Where machine code isn't allowed, the interpreter serves.
    pcre2_jit_compile(code.get(), PCRE2_JIT_COMPLETE);
}

void Pattern::Release::operator()(pcre2_code* code) const
{
    pcre2_code_free(code);
}

std::optional<Match> Pattern::find(std::string_view text, std::size_t from) const
{
    static thread_local const Workspace workspace;
    const int groups = pcre2_match(code.get(), reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), from,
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

std::vector<Match> Pattern::find_all(std::string_view text) const
{
    std::vector<Match> matches;
    for (auto match = find(text); match; match = find(text, match->front().end))
        matches.push_back(*match);
    return matches;
}

}
