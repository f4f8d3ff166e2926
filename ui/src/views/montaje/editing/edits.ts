import type { TimeRange } from "../../../api/contracts";
import { notify } from "../../../hooks/notify";
import { formatDuration } from "../../../kit/format";
import type { PlayerControl } from "../../../kit/playerControl";
import { say } from "../../../kit/say";
import { cutsOf, move, moveItem, switched } from "../list/arrange";
import { cut, split } from "../list/edits";
import { findItem, itemsOf, newItem, stretchFrom, withItem, withNewItem, withoutItem } from "../list/items";
import { markedStretch, select, useCursor } from "./cursor";
import type { OpenList } from "./openList";

const SECOND = 1_000_000_000;

const clock = (time: number) => formatDuration(time, { tenths: true });

// What keys and buttons do with the open list, at the play head or with what is selected.
export function editsOf(open: OpenList, player: PlayerControl) {
    const { list } = open;
    const frame = SECOND / list.fps;

    function selectedItem() {
        const found = findItem(list, useCursor.getState().selected);
        if (!found) say("No hay nada seleccionado");
        else if (found.track.locked) notify.info(`La pista «${found.track.name}» está bloqueada`);
        else return found.item;
        return null;
    }

    function removeStretch(stretch: TimeRange) {
        const after = open.edit("Quitar tramo", (edl) => cut(edl, stretch));
        if (after.tracks === list.tracks) return say("No se ha quitado nada");
        useCursor.setState({ markedFrom: null, markedTo: null });
        if (!findItem(after, useCursor.getState().selected)) select(null);
        player.seek(stretch.start_ns);
        say(`Quitado de ${clock(stretch.start_ns)} a ${clock(stretch.end_ns)}`);
    }

    function remove() {
        const marked = markedStretch(useCursor.getState());
        if (marked) return removeStretch(marked);
        const item = selectedItem();
        if (!item) return;
        if (item.kind.type === "MEDIA") return removeStretch(item.timeline);
        open.edit("Quitar", (edl) => withoutItem(edl, item.id));
        select(null);
        say("Quitado");
    }

    // The cuts around the play head, which itself stands on a whole frame and so beside a cut that doesn't.
    const cutBefore = () => cutsOf(list).findLast((at) => at < player.now - frame / 2);
    const cutAfter = () => cutsOf(list).find((at) => at > player.now + frame / 2);

    function removeUpTo(edge: number | undefined) {
        if (edge === undefined) return say("No hay nada que quitar");
        const { now } = player;
        removeStretch({ start_ns: Math.min(edge, now), end_ns: Math.max(edge, now) });
    }

    function goTo(time: number | undefined) {
        if (time === undefined) return;
        player.seek(time);
        say(clock(time));
    }

    function splitHere() {
        const at = player.now;
        const parts = itemsOf(list).length;
        const after = open.edit("Dividir", (edl) => {
            const parted = split(edl, at);
            return itemsOf(parted).length > parts ? parted : edl;
        });
        say(after.tracks === list.tracks ? "Aquí no hay nada que dividir" : `Dividido en ${clock(at)}`);
    }

    function toggle() {
        const item = selectedItem();
        if (!item) return;
        const label = item.enabled ? "Desactivar" : "Activar";
        const after = open.edit(label, (edl) => switched(edl, item, !item.enabled));
        if (after.tracks !== list.tracks) say(item.enabled ? "Desactivado" : "Activado");
    }

    // A stretch goes to the next cut, anything else by a frame.
    function nudge(direction: 1 | -1) {
        const item = selectedItem();
        if (!item) return;
        const { start_ns: start, end_ns: end } = item.timeline;
        if (item.kind.type !== "MEDIA") {
            const moved = moveItem(list, item, start + direction * frame);
            open.edit("Mover", (edl) => withItem(edl, moved), item.id);
            return say(clock(moved.timeline.start_ns));
        }
        const cuts = cutsOf(list);
        const to = direction === 1 ? cuts.find((at) => at > end) : cuts.findLast((at) => at < start);
        if (to === undefined) return say("No hay más cortes");
        const after = open.edit("Mover tramo", (edl) => move(edl, item.timeline, to));
        const moved = findItem(after, item.id)?.item ?? item;
        player.seek(moved.timeline.start_ns);
        say(`Tramo en ${clock(moved.timeline.start_ns)}`);
    }

    function addMarker() {
        const marker = newItem(stretchFrom(list, player.now, 4 * SECOND), {
            type: "MARKER",
            label: "Marcador",
        });
        open.edit("Poner marcador", (edl) => withNewItem(edl, "MARKERS", marker));
        select(marker.id);
        say(`Marcador en ${clock(marker.timeline.start_ns)}`);
    }

    function mark(edge: "markedFrom" | "markedTo") {
        const { now } = player;
        useCursor.setState((cursor) => {
            const other = edge === "markedFrom" ? cursor.markedTo : cursor.markedFrom;
            const isInOrder = other !== null && (edge === "markedFrom" ? now < other : other < now);
            return {
                markedFrom: edge === "markedFrom" ? now : isInOrder ? other : null,
                markedTo: edge === "markedTo" ? now : isInOrder ? other : null,
            };
        });
        say(`${edge === "markedFrom" ? "Inicio" : "Final"} marcado en ${clock(now)}`);
    }

    const canEdit = !open.busy;
    return {
        play: () => player.toggle(),
        playBack: () => player.shuttle(-1),
        stop: () => player.pause(),
        playOn: () => player.shuttle(1),
        back: () => player.step(-1),
        forward: () => player.step(1),
        farBack: () => player.step(-Math.round(list.fps)),
        farForward: () => player.step(Math.round(list.fps)),
        previousCut: () => goTo(cutBefore()),
        nextCut: () => goTo(cutAfter()),
        toStart: () => goTo(0),
        toEnd: () => goTo(list.duration_ns),
        markStart: () => mark("markedFrom"),
        markEnd: () => mark("markedTo"),
        remove: canEdit && remove,
        split: canEdit && splitHere,
        removeBefore: canEdit && (() => removeUpTo(cutBefore())),
        removeAfter: canEdit && (() => removeUpTo(cutAfter())),
        toggle: canEdit && toggle,
        marker: canEdit && addMarker,
        moveBack: canEdit && (() => nudge(-1)),
        moveOn: canEdit && (() => nudge(1)),
        undo:
            open.undo &&
            (() => {
                open.undo?.();
                say(`Deshecho: ${open.undoLabel}`);
            }),
        redo:
            open.redo &&
            (() => {
                open.redo?.();
                say(`Rehecho: ${open.redoLabel}`);
            }),
        save: () => open.save().catch(() => {}),
        clear: () => {
            useCursor.setState({ selected: null, markedFrom: null, markedTo: null });
            say("Nada seleccionado ni marcado");
        },
    };
}
