#include "privacy/diagnostics.h"

#include "core/platform.h"
#include "core/text.h"
#include "core/time.h"

namespace vellamor::privacy
{

namespace
{

// "MISSING_REQUIREMENT" becomes "MissingRequirement", as the codes stand in every report so far.
template <class T>
std::string code_name(T choice)
{
    std::string name;
    for (const std::string_view word : text::split(to_text(choice), '_'))
        name.append(word.substr(0, 1)).append(text::lower(word.substr(1)));
    return name;
}

std::string platform_lines(const PlatformReport& platform)
{
    std::string lines =
        fmt::format("== Plataforma ==\n"
                    "Versión: {}\n"
                    "Sistema: {} {} ({})\n"
                    "Servidor gráfico: {}\n"
                    "CPU: {} núcleos · RAM: {:.1f} GiB · Perfil: {}\n"
                    "FFmpeg: {}\n"
                    "Anfitrión: {}\n"
                    "\n== Capacidades ==\n",
                    platform.app_version, platform.os, platform.os_version, platform.arch,
                    platform.display_server, platform.cpu_cores,
                    std::ldexp(static_cast<double>(platform.ram_bytes), -30), code_name(platform.profile),
                    platform.ffmpeg_version.value_or("no encontrado"), code_name(platform.host));
    for (const Capability& capability : platform.capabilities)
        lines += fmt::format("{:<28} {}\n", capability.id, code_name(capability.availability));
    return lines;
}

// One line for each row of the answer.
std::string lines_of(Queries& database, std::string_view sql, std::string_view when_empty = "")
{
    const auto rows = database.query<std::string>(sql);
    return rows.empty() ? std::string(when_empty) : fmt::format("{}\n", fmt::join(rows, "\n"));
}

// As they were when the program reached for them.
std::string host_lines(Queries& database)
{
    return lines_of(database, "SELECT format('%-!14s %-!34s %-!22s %d', category, host, verdict, count(*)) "
                              "FROM egress_log GROUP BY category, host, verdict ORDER BY count(*) DESC LIMIT "
                              "40");
}

std::string log_lines(Queries& database, bool is_offline, std::string_view hosts)
{
    return fmt::format(
        "\n== Trabajos (por tipo y estado) ==\n{}"
        "\n== Errores de trabajos (códigos) ==\n{}"
        "\n== Red (últimas decisiones del cortafuegos, agregadas) ==\nModo sin conexión: {}\n{}"
        "\n== Auditoría (recuento por tipo) ==\n{}",
        lines_of(
            database,
            "SELECT format('%-!28s %-!12s %d', kind, state, count(*)) FROM jobs GROUP BY kind, state ORDER "
            "BY kind, state",
            "(sin trabajos)\n"),
        // Only the code: a message may name a file.
        lines_of(
            database,
            "SELECT format('%-!28s %s', kind, CASE WHEN json_valid(error) AND json_type(error, '$.code') = "
            "'text' THEN error ->> '$.code' ELSE 'DESCONOCIDO' END) FROM jobs WHERE state = 'FAILED' ORDER "
            "BY finished_at DESC LIMIT 50",
            "(ninguno)\n"),
        is_offline ? "activado" : "desactivado", hosts,
        lines_of(database,
                 "SELECT format('%-!28s %d', kind, count(*)) FROM audit_events GROUP BY kind ORDER BY kind"));
}

// The answer, or the other value: a damaged database is what such a report is asked for.
template <class T>
T answer_or(Queries& database, T otherwise, const std::string& sql)
{
    try {
        return database.query_first<T>(sql).value_or(otherwise);
    } catch (const std::exception&) {
        return otherwise;
    }
}

std::string data_lines(Queries& database)
{
    std::string lines = "\n== Datos ==\n";
    for (const std::string table : {"projects", "content_pieces", "recording_sessions", "scripts", "sources",
                                    "claims", "privacy_findings", "ai_providers"})
        lines += fmt::format("{:<28} {}\n", table,
                             answer_or<std::int64_t>(database, -1, "SELECT count(*) FROM " + table));
    const bool is_sound =
        answer_or<std::string>(database, "", "PRAGMA integrity_check") == "ok" &&
        answer_or<std::int64_t>(database, -1, "SELECT count(*) FROM pragma_foreign_key_check") == 0;
    return lines + fmt::format("Integridad de la base de datos: {}\n", is_sound ? "correcta" : "CON ERRORES");
}

// Says how often it stood there.
std::uint32_t hide(std::string& text, const std::string& part, std::string_view replacement)
{
    std::uint32_t count = 0;
    for (std::size_t place = 0; (place = text.find(part, place)) != std::string::npos; ++count) {
        text.replace(place, part.size(), replacement);
        place += replacement.size();
    }
    return count;
}

std::string home_folder()
{
    for (const char* const name : {"HOME", "USERPROFILE"})
        if (const char* const value = std::getenv(name))
            return text::valid_utf8(value);
    return {};
}

std::uint32_t hide_folders(const DataPaths& paths, std::string& report)
{
    std::uint32_t count = hide(report, text::valid_utf8(paths.root.string()), "<carpeta de datos>");
    // A shorter one is the root of a disk, which tells nothing.
    if (const std::string home = home_folder(); home.size() > 3)
        count += hide(report, home, "~");
    return count;
}

}

std::uint32_t redact_report(const DataPaths& paths, const Scanner& scanner, std::string& report)
{
    const std::uint32_t count = hide_folders(paths, report);
    const auto found = scanner.find({"diagnostics", "report"}, report);
    report = redact_text(report, found);
    return count + static_cast<std::uint32_t>(
                       std::ranges::count_if(found, needs_attention, &ScannedFinding::finding));
}

DiagnosticsReport diagnostics(AppContext& context, const Scanner& scanner)
{
    const PlatformReport platform = platform::report(context);
    DiagnosticsReport report = {.generated_at = now_rfc3339()};
    // The rest are codes and counts, which a search for names takes for data.
    std::string hosts = host_lines(context);
    report.redactions = redact_report(context.paths, scanner, hosts);
    report.text = fmt::format("Vellamor · informe de diagnóstico\nGenerado: {}\n\n", report.generated_at) +
                  platform_lines(platform) + log_lines(context, context.egress.is_offline(), hosts) +
                  data_lines(context) +
                  fmt::format("Almacén de secretos: {}\n", context.secrets->backend_id()) +
                  "\nEste informe no incluye títulos, textos, medios, claves ni nombres de archivo de tus "
                  "proyectos.\n";
    report.redactions += hide_folders(context.paths, report.text);
    return report;
}

std::string save_diagnostics(AppContext& context, const Scanner& scanner)
{
    const DiagnosticsReport report = diagnostics(context, scanner);
    std::string stamp = report.generated_at;
    std::erase_if(stamp, [](char character) { return !text::is_digit(character); });
    const auto path = context.folders.authorize_path(
        context.paths.exports_dir / fmt::format("vellamor-diagnostico-{}.txt", stamp.substr(0, 14)));
    write_file_atomic(path, report.text);
    return text::valid_utf8(path.string());
}

}
