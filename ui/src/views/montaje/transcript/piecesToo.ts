import type { PieceBehind, TextChanges, TimeRange } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { dismissNotice, notify } from "../../../hooks/notify";
import { changeStored } from "../editing/openList";

// A piece keeps what it was made of. What is cut out of the text or corrected there can be changed in all pieces as well,
// as a step of its own in each: a notice offers it, and tells of all that waits.

type LookAt = (piece: string) => void;

const isBehind = ({ corrections, has_removed }: PieceBehind) => corrections > 0 || has_removed;

const listed = (names: string[]) =>
    names.length > 1 ? `${names.slice(0, -1).join(", ")} y ${names[names.length - 1]}` : names[0];
const titlesOf = (pieces: PieceBehind[]) => listed(pieces.map(({ title }) => `«${title}»`));
const quoted = (texts: string[]) => listed(texts.map((text) => `«${text.replace(/\s+/g, " ")}»`));

// What the pieces still say, and what the button does about it.
function offerOf(pieces: PieceBehind[], cut: string[]) {
    const isOne = pieces.length === 1;
    const [isWrong, isWhole] = [
        pieces.some(({ corrections }) => corrections > 0),
        pieces.some(({ has_removed }) => has_removed),
    ];
    const says = [
        isWrong && (isOne ? "dice lo de antes" : "dicen lo de antes"),
        isWhole && `${isOne ? "conserva" : "conservan"} ${listed(cut)}`,
    ].filter(Boolean);
    const verb = isWrong && isWhole ? "Cambiarlo" : isWrong ? "Corregirlo" : "Quitarlo";
    const place = isOne ? "la pieza" : "las piezas";
    return {
        title: isWrong ? "Texto corregido" : "Cortado",
        body: `${titlesOf(pieces)} ${says.join(" y ")}.`,
        label: `${verb} también ${isWrong ? "en" : "de"} ${place}`,
    };
}

function makePiecesToo(session: string) {
    // What was done since the program runs. Older corrections are found by the backend.
    const sentences = new Set<string>();
    let cuts: { range: TimeRange; what: string }[] = [];
    let notices: number[] = [];
    const named = new Set<string>();
    let last = Promise.resolve();

    // What was given back isn't cut any more.
    async function leaveOutReturned() {
        if (cuts.length === 0) return;
        const known = await rpc("analysis.cuts", { session_id: session });
        const isCut = ({ start_ns, end_ns }: TimeRange) =>
            known.some(
                ({ accepted, range }) => accepted && range.start_ns <= start_ns && end_ns <= range.end_ns,
            );
        cuts = cuts.filter(({ range }) => isCut(range));
    }

    // One that can't be changed keeps no other from it.
    async function change(wanted: PieceBehind[], changes: TextChanges, lookAt: LookAt) {
        const pieces: PieceBehind[] = [];
        for (const piece of wanted) {
            const { edl_id } = piece;
            try {
                await changeStored(edl_id, "Cambiar lo corregido en el texto", () =>
                    rpc("media.edl_catch_up", { edl_id, changes }),
                );
                pieces.push(piece);
            } catch (failure) {
                notify.error(failure, {
                    action: { label: "Reintentar", run: () => void change([piece], changes, lookAt) },
                });
            }
        }
        if (pieces.length === 0) return;
        const kept = pieces.flatMap(({ by_hand }) => by_hand);
        const stays = kept.length > 0 ? ` Queda como lo escribiste a mano: ${quoted(kept)}.` : "";
        notices.push(
            notify.ok(
                pieces.length > 1 ? "Cambiado también en las piezas" : "Cambiado también en la pieza",
                `${titlesOf(pieces)}.${stays}`,
                { label: "Ver", run: () => lookAt(pieces[0].piece_id) },
            ),
        );
    }

    function offer(pieces: PieceBehind[], changes: TextChanges, lookAt: LookAt) {
        if (pieces.length === 0) return;
        const { title, body, label } = offerOf(pieces, [...new Set(cuts.map(({ what }) => what))]);
        const run = () => void change(pieces, changes, lookAt);
        const isSigned = pieces[0].is_signed;
        notices.push(
            isSigned
                ? notify.warn("Ya está aprobado", `${body} Si lo cambias, habrá que aprobarlo de nuevo.`, {
                      label,
                      run,
                  })
                : notify.ok(title, body, { label, run }),
        );
    }

    // There is nothing to change in them, but somebody may look for the correction there.
    function name(pieces: PieceBehind[], lookAt: LookAt) {
        for (const { title, by_hand, piece_id } of pieces) {
            const texts = by_hand.filter((text) => !named.has(`${piece_id} ${text}`));
            for (const text of texts) named.add(`${piece_id} ${text}`);
            if (texts.length > 0)
                notify.info(`«${title}» no cambia`, `Queda como lo escribiste a mano: ${quoted(texts)}.`, {
                    label: "Ver",
                    run: () => lookAt(piece_id),
                });
        }
    }

    async function tell(lookAt: LookAt) {
        await leaveOutReturned();
        const changes = { sentences: [...sentences], removed: cuts.map(({ range }) => range) };
        const found = await rpc("media.pieces_behind", { session_id: session, changes });
        for (const id of notices) dismissNotice(id);
        notices = [];
        const behind = found.filter(isBehind);
        for (const isSigned of [true, false])
            offer(
                behind.filter(({ is_signed }) => is_signed === isSigned),
                changes,
                lookAt,
            );
        name(
            found.filter((piece) => !isBehind(piece)),
            lookAt,
        );
        return behind.length > 0;
    }

    // One after the other, since each tells of all that waits by then.
    function inTurn(lookAt: LookAt, otherwise?: () => void) {
        last = last
            .then(() => tell(lookAt))
            .then((isAnyBehind) => {
                if (!isAnyBehind) otherwise?.();
            })
            .catch((failure) => void notify.error(failure));
    }

    return {
        corrected(sentence: string, lookAt: LookAt) {
            sentences.add(sentence);
            inTurn(lookAt);
        },
        cut(ranges: TimeRange[], what: string, lookAt: LookAt) {
            cuts.push(...ranges.map((range) => ({ range, what })));
            inTurn(lookAt, () => notify.ok("Cortado", what));
        },
    };
}

const known = new Map<string, ReturnType<typeof makePiecesToo>>();

export function piecesTooOf(session: string) {
    const pieces = known.get(session) ?? makePiecesToo(session);
    known.set(session, pieces);
    return pieces;
}
