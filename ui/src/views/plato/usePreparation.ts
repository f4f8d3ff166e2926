import { useEffect, useState } from "react";
import { isInWebview } from "../../api/connection";
import type { PreflightCheck } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useProjectChoice } from "../../features/projects/ProjectField";
import { requireRead } from "../../hooks/requireRead";
import { saverOf } from "../../hooks/saver";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { useDraft } from "../../hooks/useDraft";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { useNotice } from "../../hooks/useNotice";
import { formatMoment } from "../../kit/format";
import {
    currentForm,
    FREE_ROOM,
    REGION,
    type RecordingForm,
    recordingConfig,
    unpluggedFields,
} from "./recordingForm";
import type { Scripts } from "./useScripts";
import type { Session } from "./useSession";

const KEY = "ui.plato.config";

const usualTitle = () => `Sesión del ${formatMoment(new Date())}`;

// All that happens before a recording: what is chosen, whether it works, and the session that comes of it.
export function usePreparation(session: Session, scripts: Scripts, onChecked: () => void) {
    const address = useAddress("plato");
    const devices = useMethod("capture.devices", {}, { changes: [] });
    const stored = useMethod("settings.get", { key: KEY }, { changes: [] });
    const [chosen, setChosen] = useKept<Partial<RecordingForm>>("configuración", {});
    const [title, setTitle] = useKept("título", "");
    const [checks, setChecks] = useKept<PreflightCheck[]>("comprobaciones", []);
    const [checked, setChecked] = useKept("configuración comprobada", "");
    // Written for a session that was given up for other devices.
    const [notes, setNotes] = useDraft("notas", "");

    const listed = devices.data ?? [];
    const last = stored.data as Partial<RecordingForm> | null;
    const form = currentForm(last, chosen, listed);
    const usual = scripts.script?.title.trim() || usualTitle();
    const project = useProjectChoice("grabación");
    // A recording of a script is filed with it, unless another project is chosen.
    const filedUnder = project.own ?? scripts.script?.project_id ?? project.id;

    // Of a session that was prepared and is given up for another.
    async function takeNotes(id: string) {
        await saverOf(`session ${id}`).flush();
        return (await rpc("capture.notes_get", { session_id: id })).text;
    }

    // What is prepared is named after the script and lies in its project.
    const ready = session.state === "READY" ? session.session : null;
    const isPlaceKnown = !scripts.isLoading && filedUnder !== undefined;
    const name = title.trim() || usual;
    const place = [scripts.queue.active, scripts.script && name, filedUnder].join("\n");
    const [prepared, setPrepared] = useKept<{ session: string; place: string } | null>("preparada", null);

    const [isTriedEmpty, setIsTriedEmpty] = useState(false);
    const hasDevice = recordingConfig(form, listed, name, []).tracks.length > 0;
    useNotice(
        "toma sin dispositivos",
        isTriedEmpty && !hasDevice && !session.isLive
            ? { tone: "warn", title: "Elige al menos una cámara, un micrófono o una pantalla." }
            : null,
    );

    const prepare = useAction(async () => {
        requireRead(FREE_ROOM);
        if (form.screenId && form.useRegion) requireRead(REGION);
        const config = {
            ...recordingConfig(form, listed, name, scripts.queue.ids),
            project_id: filedUnder,
        };
        setIsTriedEmpty(config.tracks.length === 0);
        if (config.tracks.length === 0) return;
        if (config.destination_dir && !isInWebview)
            await rpc("paths.authorize_dir", { dir: config.destination_dir });
        const written = ready ? await takeNotes(ready.id) : notes;
        setNotes(written);
        const report = await rpc("capture.preflight", { config });
        setChecks(report.checks);
        setChecked(JSON.stringify(form));
        const next = report.session;
        // One of them may have been unplugged since they were listed.
        if (!next) void devices.refetch();
        if (!ready || !next) onChecked();
        if (!next) return session.follow(null);
        rpc("settings.set", { key: KEY, value: form }).catch(() => {});
        if (written) {
            await rpc("capture.notes_set", { session_id: next.id, text: written });
            setNotes("");
        }
        setPrepared({ session: next.id, place });
        session.follow({
            session: next,
            active: true,
            meters: null,
            preview_streams: report.preview_streams,
        });
    });

    const changeDevices = useAction(async () => {
        const id = session.session?.id;
        if (!id) return;
        setNotes(await takeNotes(id));
        try {
            await rpc("capture.cancel", { session_id: id });
        } finally {
            setChecks([]);
            session.follow(null);
        }
    });

    // What was chosen for one take is not meant for the next.
    function forget() {
        setChecks([]);
        setTitle("");
        project.field.onChange("");
    }

    function beginAnew() {
        forget();
        void devices.refetch();
        session.follow(null);
    }

    const isReady = devices.isFetched && !stored.isPending;
    const isAskedFor = address.get("preparar") === "1" && !address.get("guion");
    // biome-ignore lint/correctness/useExhaustiveDependencies: once, as soon as all is known
    useEffect(() => {
        if (!isAskedFor || !isReady || !session.isKnown || !isPlaceKnown) return;
        if (session.state === "READY_TO_EDIT") return beginAnew();
        address.put({ preparar: null }, { replace: true });
        // Nobody sees in time that there is no sound. Without a microphone the user begins himself.
        if (form.micId && !session.session) void prepare.run();
    }, [isAskedFor, isReady, session.isKnown, session.state, isPlaceKnown]);

    // Another script makes another take of what is only prepared. One that another window has prepared stays as it is
    // until somebody chooses a script here.
    const isOutdated = isPlaceKnown && prepared?.session === ready?.id && prepared?.place !== place;
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each choice
    useEffect(() => {
        if (!ready || !isReady || !isPlaceKnown) return;
        const isNew = prepared?.session !== ready.id;
        if (isNew) setPrepared({ session: ready.id, place });
        // The first one that this window sees may have been prepared for a script that somebody has left since.
        const isOther = prepared
            ? !isNew && prepared.place !== place
            : scripts.script && ready.title !== name;
        if (isOther) void prepare.run();
    }, [ready?.id, isReady, isPlaceKnown, place]);

    return {
        devices,
        form,
        unplugged: devices.data ? unpluggedFields(last, chosen, listed) : [],
        change: (part: Partial<RecordingForm>) => setChosen((before) => ({ ...before, ...part })),
        project: { ...project.field, value: filedUnder },
        title,
        setTitle,
        usualTitle: usual,
        checks,
        areChecksOld: checked !== JSON.stringify(form),
        notes,
        isReady,
        isOutdated: Boolean(ready) && isOutdated,
        prepare,
        changeDevices,
        forget,
        beginAnew,
    };
}

export type Preparation = ReturnType<typeof usePreparation>;
