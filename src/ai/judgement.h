#pragma once

#include "ai/pending_requests.h"
#include "ai/prompt.h"
#include "domain/services/text_scanner.h"

namespace vellamor::ai
{

struct Judgement {
    AiRequestPreview preview;
    // What the preview shows, as it is sent.
    Prompt prompt;
    // Among the reasons is what seems to be patient data.
    bool has_patient_data = false;
};

// May this be sent? The one answer to that question: for the preview, for the user's decisions and for the
// sending itself, each time with everything as it is now. Sends and changes nothing.
Judgement judge(AppContext& context, Keys& keys, const std::string& token, const PreparedRequest& prepared);

// What is found in an instruction. Most of its lines are the program's own, beside which a patient whom the
// user names in his would look harmless: so each is a text for itself.
TextScanReport scan_instruction(TextScanner& scanner, const std::string& token, std::string instruction);

// The scan of everything in the request that isn't the program's own.
std::optional<std::uint32_t> count_patient_data(AppContext& context, const std::string& token,
                                                const AiRequest& request);

}
