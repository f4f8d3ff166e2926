#include "core/platform.h"

#include "core/context.h"
#include "core/error.h"
#include "core/process/ffmpeg.h"
#include "core/version.h"

#include <glib.h>
#include <spdlog/spdlog.h>
#include <sys/utsname.h>
#include <unistd.h>

namespace vellamor::platform
{

namespace
{

constexpr std::chrono::seconds LONGEST_KEYCHAIN_PROBE{5};

std::string operating_system_name()
{
    const std::unique_ptr<char, decltype(&g_free)> name(g_get_os_info(G_OS_INFO_KEY_PRETTY_NAME), g_free);
    return name ? name.get() : "";
}

std::string display_server()
{
    if (std::getenv("WAYLAND_DISPLAY"))
        return "wayland";
    return std::getenv("DISPLAY") ? "x11" : "n/a";
}

Capability ffmpeg_capability(const std::optional<std::string>& version)
{
    const auto path = find_tool("ffmpeg");
    return {
        .id = "tools.ffmpeg",
        .label = "FFmpeg",
        .availability = version ? Availability::AVAILABLE : Availability::MISSING_REQUIREMENT,
        .note = version ? "Graba y exporta el vídeo."
                        : "No se ha encontrado FFmpeg: sin él no hay captura ni exportación.",
        .implementation = path ? std::optional(path->string()) : std::nullopt,
    };
}

bool has_answer(SecretStore& secrets)
{
    try {
        secrets.has("sondeo-de-disponibilidad",
                    {.until = std::chrono::steady_clock::now() + LONGEST_KEYCHAIN_PROBE});
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

Capability keychain_capability(SecretStore& secrets)
{
    const std::string_view backend = secrets.backend_id();
    Capability keychain = {.id = "keychain",
                           .label = "Llavero del sistema",
                           .availability = {},
                           .note = {},
                           .implementation = std::string(backend)};
    if (backend != "os-keychain") {
        keychain.availability = Availability::DEGRADED;
        keychain.note = "Modo de desarrollo: las claves se guardan solo en memoria y se pierden al cerrar.";
    } else if (has_answer(secrets)) {
        keychain.availability = Availability::AVAILABLE;
        keychain.note = "Las claves de proveedores se guardan en el llavero del sistema operativo.";
    } else {
        keychain.availability = Availability::MISSING_REQUIREMENT;
        keychain.note = "No se puede abrir el llavero del sistema: puede que esté bloqueado. Sin él no se "
                        "guardan claves y Vellamor Cloud queda sin conectar.";
    }
    return keychain;
}

void sort_capabilities(std::vector<Capability>& capabilities)
{
    std::ranges::stable_sort(capabilities, {}, &Capability::id);
}

}

void register_capabilities(AppContext& context, CapabilitySource source)
{
    context.services.provide(std::make_shared<CapabilitySource>(std::move(source)));
}

void try_at_start(AppContext& context, const std::function<void()>& work)
{
    try {
        work();
    } catch (const std::exception& cause) {
        const AppError failure = to_app_error(cause);
        spdlog::error("algo ha fallado al abrir, y se sigue sin ello: {}", failure.text());
        register_capabilities(context, [failure] {
            return std::vector<Capability>{
                {.id = "core.start",
                 .label = "Arranque",
                 .availability = Availability::DEGRADED,
                 .note = fmt::format("Al abrir Vellamor ha fallado algo, y sigue sin ello: {} {}",
                                     failure.message, failure.detail.value_or("")),
                 .implementation = {}}};
        });
    }
}

std::vector<Capability> capabilities(const AppContext& context)
{
    std::vector<Capability> all;
    for (const auto& source : context.services.all<CapabilitySource>())
        try {
            std::ranges::move((*source)(), std::back_inserter(all));
        } catch (const std::exception& failure) {
            spdlog::warn("un componente no ha podido describir sus capacidades: {}", failure.what());
        }
    sort_capabilities(all);
    return all;
}

std::pair<HardwareProfile, std::string> classify_profile(std::uint32_t cpu_cores, std::int64_t ram_bytes,
                                                         bool has_hardware_encoder)
{
    const double gigabytes = std::ldexp(static_cast<double>(ram_bytes), -30);
    const std::string ram = fmt::format("{:.0f} GB de memoria", gigabytes);
    const std::string machine = fmt::format("{} núcleos y {}", cpu_cores, ram);
    if (gigabytes < 12)
        return {HardwareProfile::BASICO,
                ram + ": grabación y edición manual disponibles; la transcripción local usa "
                      "el modelo pequeño y los trabajos pesados van de uno en uno."};
    if (cpu_cores >= 12 && gigabytes >= 30)
        return {HardwareProfile::PROFESIONAL,
                machine + ": puede con varios trabajos a la vez y con los modelos mayores."};
    if (!has_hardware_encoder && cpu_cores <= 7)
        return {HardwareProfile::BASICO,
                machine + ": funciona todo; los trabajos pesados van de uno en uno."};
    return {HardwareProfile::ACELERADO, machine +
                                            (has_hardware_encoder ? " con tarjeta gráfica para vídeo" : "") +
                                            ": la transcripción y el vídeo van más rápido."};
}

std::uint32_t processors()
{
    return std::max(1U, std::thread::hardware_concurrency());
}

std::int64_t memory_bytes()
{
    return std::int64_t{sysconf(_SC_PHYS_PAGES)} * sysconf(_SC_PAGE_SIZE);
}

std::string architecture()
{
    utsname system{};
    return uname(&system) == 0 ? system.machine : "";
}

PlatformReport report(const AppContext& context)
{
    PlatformReport report = {
        .host = context.dev_mode ? HostKind::BROWSER_DEV : HostKind::DESKTOP,
        .os = "linux",
        .os_version = operating_system_name(),
        .arch = architecture(),
        .display_server = display_server(),
        .cpu_cores = processors(),
        .ram_bytes = memory_bytes(),
        .ffmpeg_version = ffmpeg_version(),
        .capabilities = capabilities(context),
        .app_version = std::string(APP_VERSION),
    };
    report.capabilities.push_back(ffmpeg_capability(report.ffmpeg_version));
    report.capabilities.push_back(keychain_capability(*context.secrets));
    sort_capabilities(report.capabilities);

    const bool has_hardware_encoder =
        std::ranges::any_of(report.capabilities, [](const Capability& capability) {
            return capability.id == "encode.hw" && capability.availability == Availability::AVAILABLE;
        });
    std::tie(report.profile, report.profile_note) =
        classify_profile(report.cpu_cores, report.ram_bytes, has_hardware_encoder);
    return report;
}

}
