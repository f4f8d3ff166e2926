/*
 * Builds a report of what a piece, script, session, source or project uses, what uses it, and what
 * is broken about it. dependencies_of picks the method of Walk for the type, and that method fills
 * the report query by query. It calls start first, which sets the root or throws when the record
 * is not found. A Walk serves a single request, as its report and the sources already seen pile up
 * in it.
 */
#include "library/archive/dependencies.h"

#include "core/store/store.h"

#include <fmt/format.h>

#include <set>

namespace vellamor::library
{

namespace
{

// How a record of each type is shown. None is read whole: a recording lists thousands of files.
struct Shown {
    std::string_view type;
    std::string_view table;
    std::string_view title = "data ->> 'title'";
    std::string_view status = "status";
};

// Title and status are SQL expressions, not just column names, and are pasted into the query of
// find. A type given to find needs a row here and a document kind of the same name, as neither
// lookup checks for a miss.
constexpr Shown SHOWN[] = {
    {"piece", "content_pieces", "title"},
    {"project", "projects", "name"},
    {"script", "scripts"},
    {"session", "recording_sessions", "data ->> 'title'", "state"},
    {"source", "sources", "data ->> 'title'", "data ->> 'validation_status'"},
    {"claim", "claims", "substr(data ->> 'text', 1, 90)"},
    {"idea", "ideas"},
    {"edl", "edls", "data ->> 'title'", "'versión ' || (data ->> 'revision')"},
    {"transcript", "transcripts", "'Transcripción'", "data ->> 'engine'"},
    {"export", "export_jobs", "coalesce(data ->> 'output_file', 'Exportación')",
     "iif(data ->> 'completed', 'validada', 'sin validar')"},
};

class Walk
{
public:
    Walk(Queries& database, const EntityRef& root) : database(database), id(root.id) {}

    DependencyReport report;

    void from_piece();
    void from_script();
    void from_session();
    void from_source();
    void from_project();

private:
    // Reads the records of one type that meet the condition, latest first, as nodes that carry the
    // relation. Type, relation and condition become part of the SQL text, and relation stands
    // between single quotes, so it must not contain one. Ids go in as bound values.
    template <class... Values>
    std::vector<DependencyNode> find(std::string_view type, std::string_view relation,
                                     std::string_view condition, const Values&... values)
    {
        const Shown& shown = *std::ranges::find(SHOWN, type, &Shown::type);
        auto nodes = database.query<DependencyNode>(
            fmt::format("SELECT '{}' AS entity_type, id, coalesce({}, '') AS title, '{}' AS relation, {} AS "
                        "status FROM {} WHERE {} AND ({}) ORDER BY updated_at DESC, id DESC",
                        type, shown.title, relation, shown.status, shown.table, store::shown(kind_of(type)),
                        condition),
            values...);
        // An export's title is the path of its output file, of which only the last part is shown:
        // "out/clip.mp4" becomes "clip.mp4". The fallback "Exportación" has no separator and stays
        // whole.
        if (type == "export")
            for (DependencyNode& node : nodes)
                node.title = std::filesystem::path(node.title).filename();
        return nodes;
    }

    template <class... Values>
    void add(std::vector<DependencyNode>& list, std::string_view type, std::string_view relation,
             std::string_view condition, const Values&... values)
    {
        std::ranges::move(find(type, relation, condition, values...), std::back_inserter(list));
    }

    // Says so when it is gone, unless there is nothing to say.
    void use(std::string_view type, std::string_view relation, const std::optional<std::string>& used,
             const std::string& complaint = "")
    {
        if (!used)
            return;
        // Whether the list has grown tells if the record was found. Without a complaint, a link to
        // a missing record leaves no trace in the report.
        const std::size_t known = report.uses.size();
        add(report.uses, type, relation, "id = ?", *used);
        if (report.uses.size() == known && !complaint.empty())
            report.broken.push_back(why_missing(type, *used, complaint));
    }

    // What only lies in the trash still exists.
    std::string why_missing(std::string_view type, const std::string& id, const std::string& complaint)
    {
        // An error with a remedy brings its own recovery text, or else its message, which then
        // replaces the complaint.
        const AppError missing = store::missing(database, kind_of(type), id);
        return !missing.remedy ? complaint : missing.recovery.value_or(missing.message);
    }

    static const store::DocumentKind& kind_of(std::string_view type)
    {
        const auto kinds = store::document_kinds();
        return **std::ranges::find(kinds, type,
                                   [](const store::DocumentKind* kind) { return to_text(kind->entity); });
    }

    // No row and a NULL column both come back as nullopt, which use takes as no link. The SQL gets
    // the root's id as its one value.
    std::optional<std::string> value(std::string_view sql)
    {
        return database.query_first<std::optional<std::string>>(sql, id).value_or(std::nullopt);
    }

    // Each once, in the order in which they come.
    void use_sources(const std::vector<std::string>& ids, std::string_view relation,
                     std::string_view complaint)
    {
        for (const std::string& source : ids)
            if (seen_sources.insert(source).second)
                use("source", relation, source, fmt::format("{} ({}).", complaint, source));
    }

    void start(std::string_view type, std::string_view relation, std::string_view called)
    {
        auto found = find(type, relation, "id = ?", id);
        if (found.empty())
            throw AppError::not_found(called);
        report.root = std::move(found.front());
    }

    void check_folder(std::string_view sql, std::string_view complaint)
    {
        // symlink_status does not follow links, so a link to a folder is reported just like a
        // missing folder or a plain file. The error code keeps an unreachable path from throwing,
        // and an empty path is reported too.
        const std::string folder = value(sql).value_or("");
        std::error_code unreachable;
        if (std::filesystem::symlink_status(folder, unreachable).type() !=
            std::filesystem::file_type::directory)
            report.broken.push_back(fmt::format("{}: {}", complaint, folder));
    }

    // Held by reference, so the database must outlive the walk.
    Queries& database;
    const std::string id;
    // Shared by all calls of use_sources: a source cited by three claims is listed, or reported
    // missing, once.
    std::set<std::string> seen_sources;
};

void Walk::from_piece()
{
    start("piece", "pieza", "pieza");
    use("project", "proyecto", value("SELECT project_id FROM content_pieces WHERE id = ?"),
        "El proyecto de la pieza ya no existe.");
    use("script", "guion de la pieza", value("SELECT script_id FROM content_pieces WHERE id = ?"),
        "El guion enlazado ya no existe.");
    use("session", "sesión grabada (original)", value("SELECT session_id FROM content_pieces WHERE id = ?"),
        "La sesión de grabación enlazada ya no existe.");
    use("edl", "montaje de la pieza", value("SELECT edl_id FROM content_pieces WHERE id = ?"),
        "La edición enlazada ya no existe.");
    // No complaint is given, so an origin that is gone is not reported.
    use("piece", "pieza de la que deriva",
        value("SELECT derived_from_piece_id FROM content_pieces WHERE id = ?"));
    for (DependencyNode& claim : find("claim", "afirmación revisable", "piece_id = ?", id)) {
        report.uses.push_back(claim);
        use_sources(
            database.query<std::string>("SELECT link.value ->> 'source_id' FROM claims, "
                                        "json_each(claims.data, '$.links') AS link WHERE claims.id = ?",
                                        claim.id),
            "fuente citada", "Una afirmación enlaza una fuente que ya no existe");
    }
    add(report.used_by, "piece", "pieza derivada", "derived_from_piece_id = ?", id);
    add(report.used_by, "export", "exportación", "piece_id = ?", id);
}

void Walk::from_script()
{
    start("script", "guion", "script");
    // An element of a list has that list as its path, such as $.scenes[0].source_ids, so the
    // pattern finds cited sources at whatever depth under the scenes.
    use_sources(database.query<std::string>(
                    "SELECT part.value FROM scripts, json_tree(scripts.data, '$.scenes') AS part WHERE "
                    "scripts.id = ? AND part.type = 'text' AND part.path LIKE '%.source_ids'",
                    id),
                "fuente citada en el guion", "El guion cita una fuente que ya no existe");
    use("script", "guion del que es variante",
        value("SELECT data ->> 'variant_of' FROM scripts WHERE id = ?"));
    add(report.uses, "claim", "afirmación revisable", "script_id = ?", id);
    add(report.used_by, "piece", "pieza que usa este guion", "script_id = ?", id);
    // The plain text search rules out records that do not mention the id, before any look at a
    // field of their JSON. ?1 puts the one bound value in both places.
    add(report.used_by, "script", "variante por audiencia", "instr(data, ?1) AND data ->> 'variant_of' = ?1",
        id);
    add(report.used_by, "idea", "idea de origen", "instr(data, ?1) AND data ->> 'converted_script_id' = ?1",
        id);
}

void Walk::from_session()
{
    start("session", "sesión", "session");
    // Only this state is reworded for display; the others keep their stored names.
    if (report.root.status == "READY_TO_EDIT")
        report.root.status = "lista para montar";
    use("project", "proyecto", value("SELECT project_id FROM recording_sessions WHERE id = ?"),
        "El proyecto de la sesión ya no existe.");
    check_folder("SELECT data ->> 'root_dir' FROM recording_sessions WHERE id = ?",
                 "La carpeta de la sesión no está en disco");
    add(report.used_by, "piece", "pieza montada desde esta sesión", "session_id = ?", id);
    add(report.used_by, "transcript", "transcripción local", "session_id = ?", id);
    add(report.used_by, "claim", "afirmación dicha en la sesión", "session_id = ?", id);
}

// Nothing tells which records cite a source, so that all that name it at all are looked at.
void Walk::from_source()
{
    // Covers two ways of citing: a source_id field, as in the links of a claim, and an element of
    // a source_ids list, as in the scenes of a script. instr alone would also accept the id in
    // some other field. In the query for pieces below, data means the column of claims, the inner
    // table.
    constexpr std::string_view CITES =
        "instr(data, ?1) AND EXISTS (SELECT 1 FROM json_tree(data) WHERE atom = ?1 AND (key = 'source_id' OR "
        "path LIKE '%.source_ids'))";
    start("source", "fuente", "source");
    add(report.used_by, "claim", "afirmación que la cita", CITES, id);
    add(report.used_by, "piece", "pieza que depende de esta fuente",
        fmt::format("id IN (SELECT piece_id FROM claims WHERE {})", CITES), id);
    add(report.used_by, "script", "guion que la cita", CITES, id);
    add(report.used_by, "idea", "idea basada en esta fuente", CITES, id);
}

void Walk::from_project()
{
    start("project", "proyecto", "proyecto");
    check_folder("SELECT root_dir FROM projects WHERE id = ?", "La carpeta del proyecto no está en disco");
    add(report.used_by, "piece", "pieza del proyecto", "project_id = ?", id);
    add(report.used_by, "script", "guion del proyecto", "project_id = ?", id);
    add(report.used_by, "session", "sesión del proyecto", "project_id = ?", id);
}

}

DependencyReport dependencies_of(AppContext& context, const EntityRef& args)
{
    // Types that are not listed here, such as claim or export, can appear in a report but cannot
    // be its root.
    static const std::map<std::string, void (Walk::*)(), std::less<>> roots = {
        {"piece", &Walk::from_piece},   {"script", &Walk::from_script},   {"session", &Walk::from_session},
        {"source", &Walk::from_source}, {"project", &Walk::from_project},
    };
    const auto root = roots.find(args.entity_type);
    if (root == roots.end())
        throw AppError::invalid_input("Tipo de elemento no admitido.");
    Walk walk(context.database, args);
    (walk.*root->second)();
    // A member is not moved on return by itself; without std::move the report would be copied.
    return std::move(walk.report);
}

}
