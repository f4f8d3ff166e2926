#include "evidence/guardian/alerts.h"

#include "core/id.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/events.h"
#include "domain/records/kinds.h"
#include "domain/records/pieces.h"

namespace vellamor::evidence
{

bool insert_alert(AppContext& context, Transaction& transaction, GuardianAlert alert, const std::string& key)
{
    alert.id = new_id();
    alert.detected_at = now_rfc3339();
    const auto inserted = transaction.execute(
        "INSERT INTO guardian_alerts (id, watch_id, kind, dedupe_key, data, detected_at) VALUES (?, ?, ?, ?, "
        "?, ?) ON CONFLICT (watch_id, dedupe_key) DO NOTHING",
        alert.id, alert.watch_id, to_text(alert.kind), key, to_json(alert), alert.detected_at);
    if (inserted > 0)
        transaction.after_commit(
            [&context, id = alert.id] { publish(context.events, GuardianAlertRaised{id}); });
    return inserted > 0;
}

GuardianAlert acknowledge(AppContext& context, const AlertAckArgs& args)
{
    constexpr std::size_t SHORTEST_REASON = 20;
    const std::string note(text::trim(args.note));
    return context.database.write([&](Transaction& transaction) {
        const auto data =
            transaction.query_first<std::string>("SELECT data FROM guardian_alerts WHERE id = ?", args.id);
        if (!data)
            throw AppError::not_found("alerta");
        auto alert = from_json<GuardianAlert>(*data);
        if (args.mark_consensus_change) {
            if (text::length(note) < SHORTEST_REASON)
                throw AppError::invalid_input(
                    "Para marcar un cambio demostrado de consenso, explica en qué te "
                    "basas (mínimo 20 caracteres).")
                    .with_recovery(
                        "Cita la guía o la revisión que lo demuestra. Queda registrado como decisión "
                        "tuya.");
            alert.kind = AlertKind::DEMONSTRATED_CONSENSUS_CHANGE;
        }
        alert.acknowledged = true;
        alert.human_note = note.empty() ? std::nullopt : std::optional(note);
        transaction.execute("UPDATE guardian_alerts SET acknowledged = 1, kind = ?, data = ? WHERE id = ?",
                            to_text(alert.kind), to_json(alert), alert.id);
        transaction.after_commit(
            [&context, id = alert.id] { entity_changed(context.events, EntityKind::GUARDIAN_ALERT, id); });
        return alert;
    });
}

std::vector<GuardianAlert> recent_alerts(Queries& database)
{
    std::vector<GuardianAlert> alerts;
    // No number of new articles may push out a retraction that nobody has seen yet, or somebody's notes; and
    // what was answered makes room for what wasn't.
    for (const std::string& data : database.query<std::string>(
             "SELECT data FROM (SELECT * FROM guardian_alerts ORDER BY (acknowledged = 0 AND kind <> "
             "'NEW_POTENTIALLY_RELEVANT_ARTICLE') OR data ->> '$.human_note' IS NOT NULL DESC, acknowledged, "
             "detected_at DESC, id DESC LIMIT 500) ORDER BY detected_at DESC, id DESC"))
        alerts.push_back(from_json<GuardianAlert>(data));
    return alerts;
}

std::vector<GuardianAlert> reviewed_alerts(Queries& database, const ReviewedAlertsArgs& args)
{
    std::vector<GuardianAlert> alerts;
    for (const std::string& data : database.query<std::string>(
             "SELECT data FROM (SELECT * FROM guardian_alerts WHERE acknowledged = 1 ORDER BY data ->> "
             "'$.human_note' IS NOT NULL DESC, detected_at DESC, id DESC LIMIT ?) ORDER BY detected_at DESC, "
             "id DESC",
             args.most))
        alerts.push_back(from_json<GuardianAlert>(data));
    return alerts;
}

AlertCounts count_alerts(Queries& database)
{
    return *database.query_first<AlertCounts>("SELECT count(*) FILTER (WHERE NOT acknowledged) AS pending, "
                                              "count(*) FILTER (WHERE acknowledged) AS reviewed FROM "
                                              "guardian_alerts");
}

std::vector<OpenAlert> urgent_alerts(Queries& database)
{
    std::vector<OpenAlert> alerts;
    for (const std::string& data : database.query<std::string>(
             "SELECT data FROM guardian_alerts WHERE acknowledged = 0 AND kind <> "
             "'NEW_POTENTIALLY_RELEVANT_ARTICLE' ORDER BY kind <> 'RETRACTION', detected_at DESC, id DESC")) {
        const auto alert = from_json<GuardianAlert>(data);
        OpenAlert& open = alerts.emplace_back(OpenAlert{alert.id, alert.kind, alert.title, {}});
        for (const std::string& id : alert.affected_piece_ids)
            for (PieceName& piece : database.query<PieceName>(
                     fmt::format("SELECT id, title, kind, audience, created_at FROM content_pieces "
                                 "WHERE id = ? AND {}",
                                 store::shown<ContentPiece>()),
                     id))
                open.pieces.push_back(std::move(piece));
    }
    return alerts;
}

}
