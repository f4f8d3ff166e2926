#pragma once

#include "core/describe.h"

namespace vellamor
{

// The purpose of a request; a destination is allowed for its purpose only.
CHOICE(EgressCategory, BIBLIOGRAPHY, AI_TEXT, MODEL_DOWNLOAD, AUDIO_TRANSCRIPTION)
CHOICE(EgressVerdict, ALLOWED, BLOCKED_HOST, BLOCKED_CONTENT_TYPE, BLOCKED_PRIVACY, BLOCKED_NO_CONSENT,
       BLOCKED_OFFLINE_MODE, BLOCKED_SCHEME)

}
