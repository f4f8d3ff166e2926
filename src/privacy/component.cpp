#include "privacy/component.h"

#include "core/id.h"
#include "core/settings.h"
#include "privacy/findings.h"

namespace vellamor
{

namespace
{

// Made once for each installation. With another, no decision of earlier scans would be recognised.
std::string fingerprint_salt(AppContext& context)
{
    static const std::string key = "privacy.fingerprint_salt";
    return context.database.write([](Transaction& transaction) {
        auto salt = settings::get_or_default<std::string>(transaction, key, "");
        if (salt.size() < 32) {
            salt = random_hex(32);
            settings::set(transaction, key, salt);
        }
        return salt;
    });
}

}

void register_privacy(AppContext& context, Router& router)
{
    const auto decisions = context.database.query<privacy::RememberedDecision>(
        "SELECT fingerprint, scope, resolution FROM privacy_memory "
        "WHERE resolution IN ('DISMISSED_FALSE_POSITIVE', 'ACCEPTED_RISK')");
    const auto memory = std::make_shared<privacy::ResolutionMemory>(fingerprint_salt(context), decisions);
    const auto scanner = std::make_shared<privacy::Scanner>(memory);
    context.services.provide<TextScanner>(scanner);
    privacy::clean_up_findings(context);
    router.add("privacy.scan_text", [scanner](AppContext& context, const privacy::ScanTextArgs& args) {
        return privacy::scan_text(context, *scanner, args);
    });
    router.add("privacy.findings", [](AppContext& context, const privacy::FindingsArgs& args) {
        return privacy::list_findings(context, args);
    });
}

}
