/*
 * Ties the names of the capture methods to the code that answers them. What concerns a running
 * session goes to the one Recorder that all those handlers share; notes, permissions and the list
 * of recoverable sessions need just the context. Recovery stands between the two, as it asks the
 * Recorder first.
 */
#include "capture/methods.h"

#include "capture/linux_portal.h"
#include "capture/notes.h"
#include "capture/recovery.h"
#include "core/store/store.h"
#include "domain/records/arguments.h"

namespace vellamor::capture
{

// The handlers hold the shared pointers by value, so the adapters and the recorder live at least
// as long as the router keeps the handlers.
void register_methods(Router& router, const std::shared_ptr<const Adapters>& adapters,
                      const std::shared_ptr<Recorder>& recorder)
{
    router.add("capture.devices", [adapters](AppContext&, const DevicesArgs& args) {
        return list_devices(*adapters, args.kind);
    });
    router.add("capture.choose_again",
               [](AppContext& context, const DeviceArg& args) { forget_permission(context, args); });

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
    router.add("capture.recoverable", [](AppContext& context) { return recoverable_sessions(context); });
    // The Recoveries object is made once, here, and kept by the handler, so all calls work with
    // the same one.
    router.add("capture.recover", [recorder, recoveries = std::make_shared<Recoveries>()](
                                      AppContext& context, const SessionArg& args) {
        // Asked before anything is recovered: a live session is still being written, and its way
        // to an end is stop().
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
