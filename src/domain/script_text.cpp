#include "domain/script_text.h"

#include "core/text.h"
#include "domain/spanish/prose.h"

#include <algorithm>

namespace vellamor::scripts
{

// "Escena 2", "Tramo 0:00–1:30" and the names of a publication's parts.
static bool is_numbered_part(std::string_view title)
{
    constexpr std::string_view PARTS[] = {"escena",  "tramo",    "elemento", "lamina",
                                          "seccion", "apartado", "parte"};
    const std::size_t end = std::min(title.find(' '), title.size());
    return std::ranges::find(PARTS, title.substr(0, end)) != std::end(PARTS) &&
           text::runs_of(title.substr(end), text::is_letter).empty();
}

bool is_own_title(std::string_view scene_title)
{
    // Of the outlines from which scripts begin, and what people call the same parts.
    constexpr std::string_view PARTS[] = {"apertura",
                                          "asunto",
                                          "cierre",
                                          "conclusion",
                                          "contexto",
                                          "desarrollo",
                                          "despedida",
                                          "entradilla",
                                          "evidencia",
                                          "explicacion",
                                          "gancho",
                                          "hilo",
                                          "introduccion",
                                          "lamina 1 · portada",
                                          "laminas",
                                          "limites",
                                          "limites y matices",
                                          "llamada a la accion",
                                          "mensaje para casa",
                                          "paso a paso",
                                          "portada",
                                          "post",
                                          "preencabezado",
                                          "pregunta",
                                          "presentacion",
                                          "que dice la evidencia",
                                          "resumen",
                                          "tesis",
                                          "texto",
                                          "toma unica"};
    const std::string title = prose::lower_plain_vowels(text::trim(scene_title));
    return !title.empty() && !is_numbered_part(title) && std::ranges::find(PARTS, title) == std::end(PARTS);
}

std::vector<ScriptPassage> passages(const Script& script)
{
    std::vector<ScriptPassage> passages;
    for (const Scene& scene : script.scenes) {
        if (is_own_title(scene.title))
            passages.push_back({text::trim(scene.title), &scene});
        for (const ScriptBlock& block : scene.blocks)
            if (const auto words = text::trim(block.text);
                !words.empty() && block.kind != ScriptBlockKind::NOTE)
                passages.push_back({words, &scene, &block});
    }
    return passages;
}

std::string text_with_titles(const Script& script)
{
    std::vector<std::string_view> texts;
    for (const ScriptPassage& passage : passages(script))
        texts.push_back(passage.text);
    return text::join(texts, "\n\n");
}

}
