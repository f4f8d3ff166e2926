#include "capture/component.h"

#include "capture/notes.h"
#include "capture/recorder.h"
#include "capture/recovery.h"
#include "core/records/arguments.h"
#include "core/store/store.h"

namespace vellamor::capture
{

namespace
{

AppError not_yet()
{
    return AppError(ErrorCode::UNSUPPORTED, "Esta versión todavía no puede grabar.");
}

}

void register_component(AppContext&, Router& router)
{
    router.add("capture.devices",
               [](AppContext&, const DevicesArgs&) -> std::vector<CaptureDevice> { throw not_yet(); });
    router.add("capture.preflight",
               [](AppContext&, const PreflightArgs&) -> PreflightReport { throw not_yet(); });
    for (const auto* method : {"capture.start", "capture.pause", "capture.resume", "capture.stop"})
        router.add(method, [](AppContext&, const SessionArg&) -> RecordingSession { throw not_yet(); });
    router.add("capture.cancel", [](AppContext&, const SessionArg&) -> void { throw not_yet(); });
    router.add("capture.marker", [](AppContext&, const MarkerArgs&) -> SessionMarker { throw not_yet(); });
    router.add("capture.status", [](AppContext& context, const StatusArgs& args) {
        CaptureStatus status;
        if (args.session_id)
            status.session = store::find<RecordingSession>(context.database, *args.session_id);
        return status;
    });
    router.add("capture.recoverable", [](AppContext& context) {
        return store::list_by<RecordingSession>(context.database, "state", "RECOVERABLE");
    });
    router.add("capture.recover", [](AppContext&, const SessionArg&) -> RecoveryReport { throw not_yet(); });
    router.add("capture.notes_get", [](AppContext& context, const SessionArg& args) {
        return get_notes(context, args.session_id);
    });
    router.add("capture.notes_set",
               [](AppContext& context, const NotesSetArgs& args) { return set_notes(context, args); });
}

}
