#pragma once

#include "core/context.h"
#include "domain/records/profiles.h"

namespace vellamor::editorial
{

// How clearly a first sentence says what a piece is about, from 0 to 100, with the reasons. It is misleading
// when it promises more than evidence allows.
struct HookScore {
    std::string text;
    float clarity = 0;
    std::vector<std::string> reasons;
    bool misleading = false;
    // "template", "user" or the model that wrote it.
    std::string origin;
};
RECORD(HookScore, text, clarity, reasons, misleading, origin)

HookScore score_hook(std::string_view hook, std::string_view origin);

// The clearest first. Where the author speaks as himself, one more template fits.
std::vector<HookScore> propose_hooks(std::string_view topic, const std::vector<std::string_view>& texts,
                                     Audience audience, const BrandVoice& voice);

// What an AI has answered, in its order. Figures that the source text doesn't have mislead too.
std::vector<HookScore> score_ai_hooks(const std::vector<std::string>& hooks, std::string_view origin,
                                      const std::optional<std::string>& source);

void sort_hooks(std::vector<HookScore>& hooks);

struct EditorialHooksArgs {
    std::string topic;
    std::optional<std::string> thesis;
    // What the text begins with now.
    std::optional<std::string> opening;
    std::optional<Audience> audience;
};
RECORD(EditorialHooksArgs, topic, thesis, opening, audience)

// In the voice of the author.
std::vector<HookScore> generate_hooks(AppContext& context, const EditorialHooksArgs& args);

}
