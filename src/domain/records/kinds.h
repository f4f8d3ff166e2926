#pragma once

#include "core/records/audit.h"
#include "core/records/entities.h"

namespace vellamor
{

// Whatever announces its changes under a name of its own adds it here, where the page's compiler finds it
// too.
OPEN_CHOICE_VALUES(EntityKind, (AI_PROVIDER, "ai_provider"), (ASSET, "asset"), (BACKUP, "backup"),
                   (BRAND_FONT, "brand_font"), (BRAND_KIT, "brand_kit"), (BRAND_LOGO, "brand_logo"),
                   (BRAND_PROFILE, "brand_profile"), (CLAIM, "claim"), (CLIP_CANDIDATE, "clip_candidate"),
                   (CONFLICT, "conflict"), (CONSENT, "consent"), (CUT, "cut"), (DECK, "deck"),
                   (DECK_EXPORT, "deck_export"), (DECK_LINK, "deck_link"), (DECK_TEMPLATE, "deck_template"),
                   (EDITORIAL_MEMORY, "editorial_memory"), (EDL, "edl"), (EVIDENCE_SPAN, "evidence_span"),
                   (EXPORT, "export"), (GUARDIAN_ALERT, "guardian_alert"), (GUARDIAN_WATCH, "guardian_watch"),
                   (IDEA, "idea"), (IDENTITY, "identity"), (LINE, "line"), (MODEL, "model"),
                   (NOVELTY, "novelty"), (PIECE, "piece"), (PIPELINE, "pipeline"),
                   (PRIVACY_FINDING, "privacy_finding"), (PROJECT, "project"), (REVIEW_EVENT, "review_event"),
                   (SCRIPT, "script"), (SCRIPT_COMMENT, "script_comment"),
                   (SEARCH_STRATEGY, "search_strategy"), (SERIES, "series"), (SESSION, "session"),
                   (SOURCE, "source"), (TRANSCRIPT, "transcript"), (VOCABULARY, "vocabulary"))

OPEN_CHOICE_VALUES(AuditKind, SOURCE_VALIDATED, CLAIM_REVIEWED, PRIVACY_BLOCKED, EXPORT_COMPLETED,
                   EXPORT_BLOCKED, RECOVERY_SUCCESS, MODEL_CHANGED, USER_APPROVED, CONSENT_GRANTED,
                   CONSENT_REVOKED, EGRESS_BLOCKED, ORIGINAL_DELETED, PROJECT_DELETED, RECORDING_STARTED,
                   RECORDING_FINALIZED, BACKUP_CREATED, BACKUP_RESTORED)

}
