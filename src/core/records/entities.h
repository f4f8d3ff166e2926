#pragma once

#include "core/describe.h"

namespace vellamor
{

// What the user's work consists of, by the names that events, searches and histories use. Whatever announces
// its changes under a name of its own adds it here, where the page's compiler finds it too.
CHOICE(EntityKind, (AI_PROVIDER, "ai_provider"), (ASSET, "asset"), (BRAND_FONT, "brand_font"),
       (BRAND_KIT, "brand_kit"), (BRAND_LOGO, "brand_logo"), (BRAND_PROFILE, "brand_profile"),
       (CLAIM, "claim"), (CLIP_CANDIDATE, "clip_candidate"), (CONFLICT, "conflict"), (CUT, "cut"),
       (DECK, "deck"), (DECK_EXPORT, "deck_export"), (DECK_LINK, "deck_link"),
       (DECK_TEMPLATE, "deck_template"), (EDITORIAL_MEMORY, "editorial_memory"), (EDL, "edl"),
       (EVIDENCE_SPAN, "evidence_span"), (EXPORT, "export"), (GUARDIAN_ALERT, "guardian_alert"),
       (GUARDIAN_WATCH, "guardian_watch"), (IDEA, "idea"), (IDENTITY, "identity"), (LINE, "line"),
       (MODEL, "model"), (NOVELTY, "novelty"), (PIECE, "piece"), (PIPELINE, "pipeline"),
       (PRIVACY_FINDING, "privacy_finding"), (PROJECT, "project"), (REVIEW_EVENT, "review_event"),
       (SCRIPT, "script"), (SCRIPT_COMMENT, "script_comment"), (SEARCH_STRATEGY, "search_strategy"),
       (SERIES, "series"), (SESSION, "session"), (SOURCE, "source"), (TRANSCRIPT, "transcript"),
       (VOCABULARY, "vocabulary"))

}
