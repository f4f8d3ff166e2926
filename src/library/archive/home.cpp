/*
 * Puts together the start view and turns quick notes into a script. home_view gathers short lists,
 * warnings and counts around the day that the caller gives as today. make_quick_script checks the
 * notes, settles the project and the title, and saves a script whose single scene holds the notes.
 */
#include "library/archive/home.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/calendar_date.h"
#include "domain/projects.h"
#include "domain/scripts.h"
#include "domain/summaries.h"
#include "library/copies/signed_elsewhere.h"

namespace vellamor::library
{

namespace
{

// Both ends count, so from the 1st the agenda runs through the 22nd, which makes 22 days.
constexpr std::chrono::days AGENDA{21};
constexpr std::size_t LONGEST_NOTES = 20'000;
constexpr std::size_t LONGEST_TITLE = 70;

// The text of a publication is a script too. Nobody reads it to a camera.
const std::string FOR_THE_CAMERA =
    fmt::format("({} OR data ->> 'kind' IN ('SHORT_VIDEO_VERTICAL', 'LONG_VIDEO_HORIZONTAL', "
                "'SCREEN_TUTORIAL'))",
                store::STANDS_FOR_ITSELF);

HomeCounts count_all(AppContext& context)
{
    // A SELECT without FROM yields exactly one row here, so the result is dereferenced without a
    // check. The arguments have to follow the order of the placeholders; the second one fills in
    // two conditions for scripts.
    return *context.database.query_first<HomeCounts>(fmt::format(
        "SELECT (SELECT count(*) FROM projects WHERE {} AND NOT archived) AS projects, "
        "(SELECT count(*) FROM scripts WHERE status <> 'ARCHIVED' AND {}) AS scripts, "
        "(SELECT count(*) FROM recording_sessions WHERE {}) AS sessions, "
        "(SELECT count(*) FROM content_pieces WHERE {}) AS pieces, "
        "(SELECT count(*) FROM sources) AS sources, "
        "(SELECT count(*) FROM ideas WHERE status = 'NEW') AS ideas_new",
        store::shown<Project>(), fmt::format("{} AND {}", store::shown<Script>(), store::STANDS_FOR_ITSELF),
        store::shown<RecordingSession>(), store::shown<ContentPiece>()));
}

}

HomeView home_view(AppContext& context, const HomeArgs& args)
{
    const auto today = parse_date(args.today);
    if (!today)
        throw AppError::invalid_input("Fecha de hoy no válida.");
    // newest_sessions puts the condition after an AND, so an OR at its top level needs parentheses
    // of its own, as FOR_THE_CAMERA has.
    const auto newest = [](std::string_view condition, int limit) {
        return fmt::format("{} ORDER BY updated_at DESC, id DESC LIMIT {}", condition, limit);
    };
    // SQLite reads all that a row shows before it sorts: of a recording that is a long document.
    const auto newest_sessions = [&](std::string_view condition, int limit) {
        // The inner query sorts and limits bare ids, and the summaries are then made for those
        // rows alone. The outer one has to sort again, since IN keeps no order.
        return store::session_summaries_where(
            context,
            fmt::format("id IN (SELECT id FROM recording_sessions WHERE {} AND {}) ORDER BY updated_at "
                        "DESC, id DESC",
                        store::shown<RecordingSession>(), newest(condition, limit)));
    };
    // Read ahead because the list is used twice: it is shown, and missing_on_disk checks it.
    const auto sessions = newest_sessions("state IN ('FINALIZING', 'READY_TO_EDIT', 'FAILED')", 8);
    return {
        .default_project = projects::default_project(context),
        .scripts = store::script_summaries_where(
            context, newest(fmt::format("status <> 'ARCHIVED' AND {}", FOR_THE_CAMERA), 12)),
        .sessions = sessions,
        .recoverable = newest_sessions("state = 'RECOVERABLE'", 200),
        .missing = missing_on_disk(context, sessions),
        .in_progress = piece_views(
            context, store::list_where<ContentPiece>(
                         context, newest("status IN ('SCRIPT', 'READY_TO_RECORD', 'RECORDED', 'EDITING', "
                                         "'REVIEW', 'APPROVED')",
                                         12))),
        .upcoming = calendar(context, *today, *today + AGENDA),
        .to_sign_again = piece_views(
            context, store::list_where<ContentPiece>(
                         context, fmt::format("{} ORDER BY updated_at DESC, id DESC", SIGN_AGAIN))),
        .counts = count_all(context),
    };
}

Script make_quick_script(AppContext& context, const QuickScriptArgs& args)
{
    const std::string_view notes = text::trim(args.notes);
    if (notes.empty())
        throw AppError::invalid_input("Escribe alguna nota o idea antes de continuar.");
    // Measured after trimming, so blanks around the notes do not count.
    if (text::length(notes) > LONGEST_NOTES)
        throw AppError::invalid_input("Las notas son demasiado largas (máximo 20 000 caracteres).");
    const Project project =
        args.project_id ? projects::get(context, *args.project_id) : projects::default_project(context);

    std::string title(text::trim(args.title.value_or("")));
    // Without a title, the first line of the notes serves, cut to LONGEST_TITLE. Notes of
    // "Vacunas", a Windows line break and "repasar" give "Notas: Vacunas", as the carriage return
    // left at the end of the line is taken off. With no line break, find returns npos and substr
    // takes the whole text.
    if (title.empty()) {
        std::string_view line = notes.substr(0, notes.find('\n'));
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        title = fmt::format("Notas: {}", text::first_characters(line, LONGEST_TITLE));
    }
    Script script = {
        .project_id = project.id,
        .title = title,
        .kind = PieceKind::SHORT_VIDEO_VERTICAL,
        .audience = Audience::GENERAL_PUBLIC,
        .scenes = {{.id = new_id(), .title = "Improvisación", .notes = std::string(notes)}},
    };
    // The callback moves the script out, so it is good for one run only.
    return context.database.write([&](Transaction& transaction) {
        return scripts::add(context, transaction, std::move(script), "Notas rápidas creadas desde Inicio");
    });
}

}
