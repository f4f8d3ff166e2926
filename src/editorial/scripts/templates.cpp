#include "editorial/scripts/templates.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/scripts.h"

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

using enum ScriptBlockKind;

TemplateScene scene(std::string title, const std::vector<ScriptBlockKind>& kinds)
{
    static const std::string GUIDANCE[] = {
        "Gancho: una sola idea, clara, que anuncie de qué va. Sin promesas.",
        "Contexto: por qué importa ahora y a quién afecta.",
        "Tesis: la afirmación principal. Enlaza la fuente que la respalda.",
        "Explicación: cómo lo sabemos. Población, comparación, magnitud.",
        "Límites de la evidencia: qué no se sabe, a quién no aplica, qué tipo de estudio es.",
        "Mensaje final: la idea que debe quedar, con la misma cautela que la tesis.",
        "Llamada a la acción no engañosa: qué puede hacer la audiencia (consultar, leer la fuente).",
        "Nota para improvisar: no se lee en el teleprompter.",
        "Texto libre.",
    };
    TemplateScene made{.title = std::move(title), .blocks = {}};
    for (const ScriptBlockKind kind : kinds)
        made.blocks.push_back({kind, entry_of(GUIDANCE, kind)});
    return made;
}

const ScriptTemplate& choose(const ScriptCreateArgs& args)
{
    const auto& catalogue = script_templates();
    if (args.template_id) {
        const auto named = std::ranges::find(catalogue, *args.template_id, &ScriptTemplate::id);
        if (named == catalogue.end())
            throw AppError::invalid_input("La plantilla no existe.");
        return *named;
    }
    if (!args.kind)
        return catalogue.front();
    const auto fitting = std::ranges::find(catalogue, *args.kind, &ScriptTemplate::kind);
    return fitting == catalogue.end() ? catalogue.back() : *fitting;
}

std::vector<Scene> empty_scenes(const ScriptTemplate& outline)
{
    std::vector<Scene> scenes;
    for (const TemplateScene& planned : outline.scenes) {
        Scene& scene = scenes.emplace_back(Scene{.id = new_id(), .title = planned.title});
        for (const TemplateBlock& block : planned.blocks)
            scene.blocks.push_back({.id = new_id(), .kind = block.kind});
    }
    return scenes;
}

}

const std::vector<ScriptTemplate>& script_templates()
{
    static const std::vector<ScriptTemplate> catalogue = {
        {"video_corto",
         "Vídeo corto vertical",
         PieceKind::SHORT_VIDEO_VERTICAL,
         "60–90 s. Gancho, contexto, tesis, explicación, límites, cierre y llamada a la acción.",
         {scene("Toma única",
                {HOOK, CONTEXT, THESIS, EXPLANATION, EVIDENCE_LIMITS, CLOSING, CALL_TO_ACTION})},
         {}},
        {"video_largo",
         "Vídeo largo horizontal",
         PieceKind::LONG_VIDEO_HORIZONTAL,
         "Varias escenas: apertura, desarrollo en dos partes y cierre.",
         {scene("Apertura", {HOOK, CONTEXT, THESIS}),
          scene("Qué dice la evidencia", {EXPLANATION, EXPLANATION}),
          scene("Límites y matices", {EVIDENCE_LIMITS, NOTE}), scene("Cierre", {CLOSING, CALL_TO_ACTION})},
         {}},
        {"tutorial_pantalla",
         "Tutorial de pantalla",
         PieceKind::SCREEN_TUTORIAL,
         "Pasos numerados con notas para improvisar sobre la pantalla.",
         {scene("Presentación", {HOOK, CONTEXT}),
          scene("Paso a paso", {EXPLANATION, NOTE, EXPLANATION, NOTE}),
          scene("Cierre", {CLOSING, CALL_TO_ACTION})},
         {}},
        {"post_linkedin",
         "Post de LinkedIn",
         PieceKind::POST_LINKEDIN,
         "Post profesional con tesis, explicación y límites.",
         {scene("Post", {HOOK, THESIS, EXPLANATION, EVIDENCE_LIMITS, CALL_TO_ACTION})},
         PieceKind::POST_LINKEDIN},
        {"hilo",
         "Hilo",
         PieceKind::THREAD,
         "Idea por elemento; el hilo se parte respetando el límite configurado.",
         {scene("Hilo", {HOOK, CONTEXT, THESIS, EXPLANATION, EVIDENCE_LIMITS, CLOSING})},
         PieceKind::THREAD},
        {"newsletter",
         "Newsletter",
         PieceKind::NEWSLETTER,
         "Entradilla, desarrollo con subtítulos y despedida.",
         {scene("Entradilla", {HOOK, CONTEXT}), scene("Desarrollo", {THESIS, EXPLANATION, EVIDENCE_LIMITS}),
          scene("Despedida", {CLOSING, CALL_TO_ACTION})},
         PieceKind::NEWSLETTER},
        {"carrusel",
         "Carrusel",
         PieceKind::CAROUSEL,
         "Una idea por lámina; la última lleva bibliografía y conflictos de intereses.",
         {scene("Portada", {HOOK}), scene("Láminas", {CONTEXT, THESIS, EXPLANATION, EVIDENCE_LIMITS}),
          scene("Cierre", {CLOSING, CALL_TO_ACTION})},
         PieceKind::CAROUSEL},
        {"congreso",
         "Charla o ponencia",
         PieceKind::SLIDE_DECK,
         "Guion de una charla: pregunta, métodos de la evidencia, resultados, límites y mensaje para casa.",
         {scene("Pregunta", {HOOK, CONTEXT}), scene("Evidencia", {THESIS, EXPLANATION, EXPLANATION}),
          scene("Límites", {EVIDENCE_LIMITS}), scene("Mensaje para casa", {CLOSING})},
         {}},
        {"resumen_investigacion",
         "Resumen de investigación",
         PieceKind::RESEARCH_SUMMARY,
         "Qué se preguntó, qué se encontró, qué no se puede concluir.",
         {scene("Resumen", {CONTEXT, THESIS, EXPLANATION, EVIDENCE_LIMITS, CLOSING})},
         PieceKind::RESEARCH_SUMMARY},
        {"en_blanco",
         "En blanco",
         PieceKind::SCRIPT,
         "Una escena con un bloque libre.",
         {scene("Escena 1", {FREE})},
         {}},
    };
    return catalogue;
}

Script new_script(const ScriptCreateArgs& args)
{
    const ScriptTemplate& outline = choose(args);
    Script script{.project_id = args.project_id,
                  .title = args.title,
                  .kind = args.kind.value_or(outline.kind),
                  .audience = args.audience.value_or(Audience::GENERAL_PUBLIC),
                  .scenes = empty_scenes(outline)};
    if (args.line_id && !args.line_id->empty())
        script.line_id = args.line_id;
    if (const std::string seed(text::trim(args.seed_text.value_or(""))); !seed.empty()) {
        auto& blocks = script.scenes.front().blocks;
        blocks.insert(blocks.begin(), {.id = new_id(), .kind = NOTE, .text = seed});
    }
    return script;
}

Script create_script(AppContext& context, const ScriptCreateArgs& args)
{
    Script script = new_script(args);
    return context.database.write([&](Transaction& transaction) {
        if (args.project_id)
            projects::get(transaction, *args.project_id);
        scripts::apply_rules(transaction, script);
        return scripts::add(context, transaction, script, "Creación");
    });
}

}
