#include "evidence/component.h"

#include "core/platform.h"
#include "domain/services/bibliography.h"
#include "domain/services/restore_listener.h"
#include "evidence/bibliography.h"
#include "evidence/claims/methods.h"
#include "evidence/guardian/methods.h"
#include "evidence/review/methods.h"
#include "evidence/sources/known_notices.h"
#include "evidence/sources/methods.h"

namespace vellamor::evidence
{

namespace
{

std::vector<Capability> capabilities()
{
    return {
        {.id = "evidence.providers",
         .label = "Proveedores bibliográficos",
         .availability = Availability::AVAILABLE,
         .note =
             "PubMed, Crossref y ORCID sin clave. OpenAlex resuelve identificadores, pero sus búsquedas usan "
             "un presupuesto diario compartido: sin clave propia pueden responder «cuota agotada».",
         .implementation = "E-utilities · Crossref REST · OpenAlex · ORCID API pública v3.0"},
        {.id = "evidence.fulltext",
         .label = "Comprobación contra texto completo",
         .availability = Availability::DEGRADED,
         .note =
             "Solo con texto completo que aportes tú legalmente. Vellamor no descarga PDF editoriales: con "
             "resumen, el nivel máximo automático es «título y resumen»."},
        {.id = "evidence.guardian",
         .label = "Guardian de fuentes",
         .availability = Availability::AVAILABLE,
         .note = "Vigilancia local y opcional de DOI, PMID y consultas. Advierte; nunca modifica piezas. Sin "
                 "conexión conserva la fecha del último control."},
    };
}

class NoticeKeeper final : public RestoreListener
{
public:
    explicit NoticeKeeper(AppContext& context) : context(context) {}

    void before_restore(Queries& library) override { keep_notices(context, library); }

private:
    AppContext& context;
};

}

void register_component(AppContext& context, Router& router)
{
    const auto requests = std::make_shared<Requests>(context);
    context.with_stored_data([&context] { forget_old_answers(context); });
    context.services.provide<RestoreListener>(std::make_shared<NoticeKeeper>(context));
    context.services.provide<Bibliography>(std::make_shared<OfficialServices>(requests));
    platform::register_capabilities(context, capabilities);
    register_sources(context, router, requests);
    register_guardian(context, router, requests);
    register_claims(context, router);
    register_review(context, router);
}

}
