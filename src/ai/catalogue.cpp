#include "ai/catalogue.h"

namespace vellamor::ai
{

namespace
{

struct TaskModels {
    AiTask task;
    std::string_view tier;
    std::string_view anthropic;
};

constexpr std::string_view HAIKU = "claude-haiku-5-5";
constexpr std::string_view SONNET = "claude-sonnet-5-5";
constexpr std::string_view OPUS = "claude-opus-5-5";

constexpr TaskModels TASKS[] = {
    {AiTask::SCRIPT_DRAFT, "balanced", SONNET},
    {AiTask::HOOK_ALTERNATIVES, "fast", SONNET},
    {AiTask::REWRITE, "balanced", SONNET},
    {AiTask::PLATFORM_ADAPTATION, "fast", SONNET},
    {AiTask::CLIP_PROPOSAL, "fast", HAIKU},
    {AiTask::CLAIM_EXTRACTION, "fast", HAIKU},
    {AiTask::CLAIM_CHECK, "best", OPUS},
    {AiTask::HARD_QUESTIONS, "balanced", SONNET},
    {AiTask::COMMENT_REPLY, "balanced", SONNET},
    {AiTask::TOPIC_ANALYSIS, "fast", HAIKU},
    {AiTask::SUMMARY, "fast", HAIKU},
    {AiTask::EDIT_ASSISTANT, "best", OPUS},
};

std::map<std::string, std::string> models(std::string_view TaskModels::*column)
{
    std::map<std::string, std::string> result;
    for (const TaskModels& entry : TASKS)
        result[std::string(to_text(entry.task))] = entry.*column;
    return result;
}

}

ProviderDefaults provider_defaults(AiProviderKind kind)
{
    switch (kind) {
    case AiProviderKind::ANTHROPIC:
        return {
            .kind = kind,
            .label = "Claude (Anthropic)",
            .base_url = "https://api.anthropic.com",
            .model = std::string(SONNET),
            .task_models = models(&TaskModels::anthropic),
            .rationale = "Reparto por coste y eficiencia: Haiku para extraer y clasificar, Sonnet para "
                         "redactar y Opus solo para contrastar afirmaciones. Puedes cambiar el modelo de "
                         "cada tarea.",
        };
    case AiProviderKind::MISTRAL:
        return {
            .kind = kind,
            .label = "Mistral",
            .base_url = "https://api.mistral.ai/v1",
            .model = "mistral-large-latest",
            .task_models = {},
            .rationale = "Un único modelo para todas las tareas; ajústalo si tu plan incluye modelos más "
                         "pequeños para extracción.",
        };
    default:
        return {
            .kind = kind,
            .label = "API compatible con OpenAI",
            .base_url = "https://",
            .model = "",
            .task_models = {},
            .rationale =
                "Indica la dirección del servicio (termina en /v1) y el modelo que ofrece tu proveedor.",
        };
    }
}

ProviderCapabilities capabilities_of(AiProviderKind kind, std::optional<double> input_price,
                                     std::optional<double> output_price)
{
    ProviderCapabilities capabilities{
        .kind = kind, .input_price_per_mtok = input_price, .output_price_per_mtok = output_price};
    switch (kind) {
    case AiProviderKind::ANTHROPIC:
        capabilities.supports_json_schema = true;
        capabilities.data_policy_url = "https://www.anthropic.com/legal/privacy";
        capabilities.data_handling_note =
            "Se envía solo el texto que ves en la vista previa, por HTTPS, con tu clave. La retención y el "
            "uso de los datos dependen de las condiciones de tu cuenta de Anthropic: consúltalas antes de "
            "enviar contenido sensible.";
        break;
    case AiProviderKind::MISTRAL:
        capabilities.data_policy_url = "https://mistral.ai/terms";
        capabilities.data_handling_note =
            "Se envía solo el texto que ves en la vista previa, por HTTPS, con tu clave. La retención "
            "depende de las condiciones de tu cuenta de Mistral. En esta versión no se ha probado con el "
            "servicio real.";
        break;
    case AiProviderKind::OPENAI_COMPATIBLE:
        capabilities.data_handling_note =
            "Se envía solo el texto que ves en la vista previa al servidor que indiques. Vellamor no conoce "
            "su política de datos: compruébala con tu proveedor.";
        break;
    }
    return capabilities;
}

std::string_view tier_of(AiTask task)
{
    return entry_of(TASKS, task).tier;
}

std::map<std::string, std::string> tiers()
{
    return models(&TaskModels::tier);
}

const std::vector<AiTask>& all_tasks()
{
    static const std::vector<AiTask> tasks = [] {
        std::vector<AiTask> all;
        for (const TaskModels& entry : TASKS)
            all.push_back(entry.task);
        return all;
    }();
    return tasks;
}

}
