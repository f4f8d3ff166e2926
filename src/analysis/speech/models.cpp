#include "analysis/speech/models.h"

#include "core/audit.h"
#include "core/hash.h"
#include "core/platform.h"
#include "core/settings.h"
#include "core/text.h"
#include "domain/records/kinds.h"

#include <fcntl.h>

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

constexpr std::string_view WHISPER = "ggerganov/whisper.cpp";
constexpr std::string_view WHISPER_REVISION = "5359861c739e955e79d9a303bcbc70fb988958b1";
constexpr std::string_view WHISPER_LICENSE = "MIT (OpenAI Whisper; conversión ggml de whisper.cpp)";

constexpr SpeechModel MODELS[] = {
    {.id = "whisper-tiny",
     .label = "Whisper tiny",
     .repository = WHISPER,
     .revision = WHISPER_REVISION,
     .file_name = "ggml-tiny.bin",
     .sha256 = "be07e048e1e599ad46341c8d2a135645097a538221678b7acdd1b1919c6e1b21",
     .license = WHISPER_LICENSE,
     .note =
         "El más rápido. Suficiente para el teleprompter por voz; comete más errores en términos médicos.",
     .size_bytes = 77'691'713,
     .ram_mib = 400,
     .tier = 1,
     .purpose = ModelPurpose::ASR},
    {.id = "whisper-base",
     .label = "Whisper base",
     .repository = WHISPER,
     .revision = WHISPER_REVISION,
     .file_name = "ggml-base.bin",
     .sha256 = "60ed5bc3dd14eea856493d334349b405782ddcaf0028d4b5df4088345fba2efe",
     .license = WHISPER_LICENSE,
     .note = "Equilibrio para equipos básicos. Conviene revisar nombres de fármacos y cifras.",
     .size_bytes = 147'951'465,
     .ram_mib = 500,
     .tier = 2,
     .purpose = ModelPurpose::ASR},
    {.id = "whisper-small-q5",
     .label = "Whisper small (cuantizado)",
     .repository = WHISPER,
     .revision = WHISPER_REVISION,
     .file_name = "ggml-small-q5_1.bin",
     .sha256 = "ae85e4a935d7a567bd102fe55afc16bb595bdb618e11b2fc7591bc08120411bb",
     .license = WHISPER_LICENSE,
     .note = "Recomendado para la mayoría de los equipos: mejor español que «base», sin ser mucho más lento.",
     .size_bytes = 190'085'487,
     .ram_mib = 800,
     .tier = 3,
     .purpose = ModelPurpose::ASR},
    {.id = "whisper-small",
     .label = "Whisper small",
     .repository = WHISPER,
     .revision = WHISPER_REVISION,
     .file_name = "ggml-small.bin",
     .sha256 = "1be3a9b2063867b937e64e2ec7483364a79917e157fa98c5d94b5c1fffea987b",
     .license = WHISPER_LICENSE,
     .note = "Algo más preciso que la versión cuantizada, más lento.",
     .size_bytes = 487'601'967,
     .ram_mib = 1100,
     .tier = 4,
     .purpose = ModelPurpose::ASR},
    {.id = "whisper-medium-q5",
     .label = "Whisper medium (cuantizado)",
     .repository = WHISPER,
     .revision = WHISPER_REVISION,
     .file_name = "ggml-medium-q5_0.bin",
     .sha256 = "19fea4b380c3a618ec4723c3eef2eb785ffba0d0538cf43f8f235e7b3b34220f",
     .license = WHISPER_LICENSE,
     .note = "Para equipos con 16 GB de memoria o más. Transcribe despacio.",
     .size_bytes = 539'212'467,
     .ram_mib = 2200,
     .tier = 5,
     .purpose = ModelPurpose::ASR},
    {.id = "whisper-large-v3-turbo-q5",
     .label = "Whisper large-v3 turbo (cuantizado)",
     .repository = WHISPER,
     .revision = WHISPER_REVISION,
     .file_name = "ggml-large-v3-turbo-q5_0.bin",
     .sha256 = "394221709cd5ad1f40c46e6031ca61bce88931e6e088c188294c6d5a55ffa7e2",
     .license = WHISPER_LICENSE,
     .note = "La mejor calidad del catálogo. Pensado para equipos potentes.",
     .size_bytes = 574'041'195,
     .ram_mib = 2600,
     .tier = 6,
     .purpose = ModelPurpose::ASR},
    {.id = "silero-vad-v5",
     .label = "Silero VAD v5.1.2",
     .repository = "ggml-org/whisper-vad",
     .revision = "main",
     .file_name = "ggml-silero-v5.1.2.bin",
     .sha256 = "29940d98d42b91fbd05ce489f3ecf7c72f0a42f027e4875919a28fb4c04ea2cf",
     .license = "MIT (Silero VAD; conversión ggml de whisper.cpp)",
     .note = "Opcional. Distingue la voz del ruido mejor que la detección por volumen, que funciona sin "
             "descargar nada.",
     .size_bytes = 885'098,
     .ram_mib = 50,
     .tier = 1,
     .purpose = ModelPurpose::VAD},
};

constexpr std::int64_t SPACE_TO_SPARE = 200 << 20;
// They count as a part of the reply.
constexpr std::int64_t HEADERS = 1 << 20;
const std::string DEFAULT_MODEL = "analysis.default_model";

std::filesystem::path own_file(const AppContext& context, const SpeechModel& model)
{
    return context.paths.models_dir / "whisper" / model.file_name;
}

std::string address(const AppContext& context, const SpeechModel& model)
{
    return fmt::format("{}/{}/resolve/{}/{}", context.egress.model_hub(), model.repository, model.revision,
                       model.file_name);
}

const SpeechModel& recommended_here()
{
    return recommended_model(platform::processors(), platform::memory_bytes());
}

void record_change(AppContext& context, Transaction& transaction, const SpeechModel& model, Json detail)
{
    audit::record(transaction, {.kind = AuditKind::MODEL_CHANGED,
                                .subject = "model:" + std::string(model.id),
                                .detail = std::move(detail)});
    transaction.after_commit(
        [&context, id = std::string(model.id)] { entity_changed(context.events, EntityKind::MODEL, id); });
}

void require_space(const AppContext& context, const SpeechModel& model)
{
    std::error_code unknown;
    const auto space = std::filesystem::space(context.paths.models_dir, unknown);
    if (!unknown && space.available < static_cast<std::uintmax_t>(model.size_bytes + SPACE_TO_SPARE))
        throw AppError(ErrorCode::DISK_FULL, "No hay espacio suficiente para descargar el modelo.")
            .with_recovery("Libera espacio en el disco de datos de Vellamor y vuelve a intentarlo.");
}

}

std::span<const SpeechModel> speech_models()
{
    return MODELS;
}

const SpeechModel& speech_model(std::string_view id)
{
    const auto* const model = std::ranges::find(MODELS, id, &SpeechModel::id);
    if (model == std::end(MODELS))
        throw AppError::not_found("modelo");
    return *model;
}

const SpeechModel& voice_model()
{
    return speech_model("silero-vad-v5");
}

const SpeechModel& recommended_model(std::uint32_t processors, std::int64_t memory_bytes)
{
    constexpr std::int64_t GIGABYTE = 1 << 30;
    if (memory_bytes < 12 * GIGABYTE)
        return speech_model("whisper-base");
    return speech_model(memory_bytes >= 30 * GIGABYTE && processors >= 12 ? "whisper-large-v3-turbo-q5"
                                                                          : "whisper-small-q5");
}

std::optional<InstalledModel> find_installed(const AppContext& context, const SpeechModel& model)
{
    const auto is_whole = [&](const std::filesystem::path& path) {
        std::error_code missing;
        return std::filesystem::is_regular_file(path, missing) &&
               std::filesystem::file_size(path, missing) == static_cast<std::uintmax_t>(model.size_bytes);
    };
    if (const auto own = own_file(context, model); is_whole(own))
        return InstalledModel{own};
    if (const char* folder = std::getenv("VELLAMOR_WHISPER_MODELS_DIR"); folder && *folder != '\0')
        if (const auto shared = std::filesystem::path(folder) / model.file_name; is_whole(shared))
            return InstalledModel{shared, true};
    return std::nullopt;
}

const SpeechModel* default_model(AppContext& context)
{
    std::vector<const SpeechModel*> installed;
    for (const SpeechModel& model : MODELS)
        if (model.purpose == ModelPurpose::ASR && find_installed(context, model))
            installed.push_back(&model);

    const auto chosen = settings::get<std::string>(context, DEFAULT_MODEL);
    const SpeechModel* best = nullptr;
    for (const SpeechModel* model : installed) {
        if (model->id == chosen)
            return model;
        // They come in the order of their tiers.
        if (!best || model->tier <= recommended_here().tier)
            best = model;
    }
    return best;
}

std::vector<ModelRow> list_models(AppContext& context)
{
    const SpeechModel* const chosen = default_model(context);
    const SpeechModel& recommended = recommended_here();
    std::vector<ModelRow> rows;
    for (const SpeechModel& model : MODELS) {
        const auto installed = find_installed(context, model);
        const std::string url = address(context, model);
        const auto parsed = url::parse(url);
        rows.push_back({
            .id = std::string(model.id),
            .label = std::string(model.label),
            .purpose = model.purpose,
            .file_name = std::string(model.file_name),
            .url = url,
            .origin_host = parsed ? parsed->host : "",
            .size_bytes = model.size_bytes,
            .sha256 = std::string(model.sha256),
            .license = std::string(model.license),
            .ram_mib = model.ram_mib,
            .note = std::string(model.note),
            .installed = installed.has_value(),
            .installed_path =
                installed ? std::optional(text::valid_utf8(installed->path.string())) : std::nullopt,
            .read_only = installed && installed->is_shared,
            .is_default = &model == chosen,
            .recommended = &model == &recommended,
        });
    }
    return rows;
}

Job start_model_download(AppContext& context, const ModelDownloadArgs& args)
{
    const SpeechModel& model = speech_model(args.id);
    if (!args.consent)
        throw AppError(ErrorCode::CONSENT_REQUIRED,
                       "La descarga de modelos necesita tu confirmación expresa.")
            .with_recovery(
                "Revisa el origen, el tamaño, la licencia y la huella del modelo y confirma la descarga.");
    if (find_installed(context, model))
        throw AppError::conflict("Ese modelo ya está instalado.");
    require_space(context, model);
    return context.jobs.enqueue(
        DOWNLOAD_MODEL, {.title = fmt::format("Descargar {}", model.label), .subject = "model:" + args.id},
        {args.id});
}

DownloadedModel download_model(AppContext& context, const JobHandle& job, const IdArg& args)
{
    const SpeechModel& model = speech_model(args.id);
    context.egress.download(
        {.category = EgressCategory::MODEL_DOWNLOAD,
         .origin = "analysis.models",
         .url = address(context, model),
         .longest_reply = model.size_bytes + HEADERS},
        {.target = own_file(context, model), .sha256 = std::string(model.sha256), .job = job});
    context.database.write([&](Transaction& transaction) {
        record_change(context, transaction, model,
                      {{"action", "installed"},
                       {"rev", model.revision},
                       {"sha256", model.sha256},
                       {"size_bytes", model.size_bytes}});
    });
    return {args.id, std::string(model.sha256)};
}

bool remove_model(AppContext& context, const IdArg& args)
{
    const SpeechModel& model = speech_model(args.id);
    if (std::filesystem::remove(own_file(context, model))) {
        context.database.write([&](Transaction& transaction) {
            record_change(context, transaction, model, {{"action", "deleted"}});
        });
        return true;
    }
    if (find_installed(context, model))
        throw AppError::conflict(
            "Este modelo está en una carpeta compartida de solo lectura y no se elimina desde Vellamor.");
    return false;
}

bool is_model_intact(AppContext& context, const IdArg& args)
{
    const SpeechModel& model = speech_model(args.id);
    const auto installed = find_installed(context, model);
    if (!installed)
        throw AppError::not_found("modelo instalado");
    return sha256_file(FileHandle(installed->path, O_RDONLY | O_CLOEXEC)) == model.sha256;
}

void set_default_model(AppContext& context, const IdArg& args)
{
    const SpeechModel& model = speech_model(args.id);
    if (model.purpose != ModelPurpose::ASR)
        throw AppError::invalid_input("Solo un modelo de transcripción puede ser el predeterminado.");
    if (!find_installed(context, model))
        throw AppError::conflict("Instala el modelo antes de elegirlo como predeterminado.");
    context.database.write([&](Transaction& transaction) {
        settings::set(transaction, DEFAULT_MODEL, args.id);
        record_change(context, transaction, model, {{"action", "default"}});
    });
}

}
