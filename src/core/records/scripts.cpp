#include "core/records/scripts.h"

#include "core/text.h"

namespace vellamor
{

std::string plain_text(const Script& script)
{
    std::vector<std::string_view> passages;
    for (const Scene& scene : script.scenes)
        for (const ScriptBlock& block : scene.blocks)
            if (const auto passage = text::trim(block.text); !passage.empty())
                passages.push_back(passage);
    return text::join(passages, "\n\n");
}

}
