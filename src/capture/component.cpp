#include "capture/component.h"

#include "capture/linux_portal.h"
#include "capture/notes.h"
#include "capture/recorder.h"
#include "capture/recovery.h"
#include "core/closing.h"
#include "core/platform.h"
#include "core/records/arguments.h"
#include "core/store/store.h"
#include "domain/records/arguments.h"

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
    router.add("capture.devices", [adapters](AppContext&, const DevicesArgs& args) {
        return list_devices(*adapters, args.kind);
    });
    router.add("capture.choose_again",
               [](AppContext& context, const DeviceArg& args) { forget_permission(context, args); });
    const auto recorder = std::make_shared<Recorder>(context, adapters);
    context.services.provide(
        std::make_shared<FinishWork>([recorder = std::weak_ptr(recorder)](Deadline until) {
            if (const auto running = recorder.lock())
                running->close(until);
        }));
    platform::register_capabilities(context, [adapters] { return all_capabilities(*adapters); });
    router.add("capture.preflight",
               [recorder](AppContext&, const PreflightArgs& args) { return recorder->prepare(args.config); });
    router.add("capture.start",
               [recorder](AppContext&, const SessionArg& args) { return recorder->start(args.session_id); });
    router.add("capture.pause",
               [recorder](AppContext&, const SessionArg& args) { return recorder->pause(args.session_id); });
    router.add("capture.resume",
               [recorder](AppContext&, const SessionArg& args) { return recorder->resume(args.session_id); });
    router.add("capture.stop",
               [recorder](AppContext&, const SessionArg& args) { return recorder->stop(args.session_id); });
    router.add("capture.cancel",
               [recorder](AppContext&, const SessionArg& args) { recorder->cancel(args.session_id); });
    router.add("capture.marker",
               [recorder](AppContext&, const MarkerArgs& args) { return recorder->mark(args); });
    router.add("capture.status",
               [recorder](AppContext&, const StatusArgs& args) { return recorder->status(args.session_id); });
    router.add("capture.recoverable", [](AppContext& context) {
        return store::list_by<RecordingSession>(context.database, "state", "RECOVERABLE");
    });
    router.add("capture.recover", [recorder, recoveries = std::make_shared<Recoveries>()](
                                      AppContext& context, const SessionArg& args) {
        if (recorder->is_live(args.session_id))
            throw AppError::conflict("La sesión está activa: detén la grabación en lugar de recuperarla.");
        return recoveries->recover(context, args.session_id, context.closing);
    });
    router.add("capture.notes_get", [](AppContext& context, const SessionArg& args) {
        return get_notes(context, args.session_id);
    });
    router.add("capture.notes_set",
               [](AppContext& context, const NotesSetArgs& args) { return set_notes(context, args); });
}

}
