#include "capture/component.h"

#include "capture/linux_portal.h"
#include "capture/methods.h"
#include "capture/recorder.h"
#include "capture/recovery.h"
#include "core/closing.h"
#include "core/platform.h"

namespace vellamor::capture
{

namespace
{

// What the recorder itself does, behind what its devices can do.
std::vector<Capability> all_capabilities(const Adapters& adapters)
{
    std::vector<Capability> all = capabilities(adapters);
    const auto unsupported = [&](std::string id, std::string label, std::string note) {
        all.push_back(
            {std::move(id), std::move(label), Availability::UNSUPPORTED, std::move(note), "sin implementar"});
    };
    all.push_back({.id = "capture.recovery",
                   .label = "Recuperación tras cierre inesperado",
                   .availability = Availability::AVAILABLE,
                   .note = "Lo grabado se guarda cada 2 s, así que un corte no pierde más que eso.",
                   .implementation = "segmentos Matroska + journal.jsonl"});
    unsupported("prompter.floating", "Teleprompter flotante siempre visible",
                "En esta versión el teleprompter se ve sobre la vista previa, dentro de la ventana de "
                "Vellamor.");
    unsupported("gaze.indicator", "Indicador de mirada a cámara",
                "No disponible en esta versión: preferimos no ofrecer un indicador sin haberlo probado con "
                "personas reales.");
    unsupported("gaze.correction", "Corrección de mirada",
                "No disponible en esta versión. No se aplica ningún filtro a tu mirada.");
    unsupported("capture.browser", "Captura desde el navegador de desarrollo",
                "El navegador no graba por sí mismo: lo hace Vellamor en este equipo, igual que en su propia "
                "ventana.");
    return all;
}

}

void register_component(AppContext& context, Router& router)
{
    context.with_stored_data([&context] { find_interrupted_sessions(context); });
    auto all_adapters = make_adapters();
    all_adapters.push_back(std::make_unique<LinuxPortal>(context));
    const auto adapters = std::make_shared<const Adapters>(std::move(all_adapters));
    const auto recorder = std::make_shared<Recorder>(context, adapters);
    context.services.provide(
        std::make_shared<FinishWork>([recorder = std::weak_ptr(recorder)](Deadline until) {
            if (const auto running = recorder.lock())
                running->close(until);
        }));
    platform::register_capabilities(context, [adapters] { return all_capabilities(*adapters); });
    register_methods(router, adapters, recorder);
}

}
