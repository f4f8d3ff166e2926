import { type RefObject, useCallback, useMemo, useRef, useState } from "react";
import type { PieceView, WorkflowStatus } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { StatusChip } from "../../features/review/StatusChip";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { moreOf } from "../../hooks/useFirst";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { Button, IconButton } from "../../kit/Button";
import { Select } from "../../kit/Field";
import { catchFocus } from "../../kit/focus";
import { formatDay } from "../../kit/format";
import { inForce } from "../../kit/inForce";
import { Loaded } from "../../kit/Loaded";
import { SortableBoard } from "../../kit/Sortable";
import { Switch } from "../../kit/Toggle";
import { statusesSetByHand, tellApart, workflowStatuses } from "../../labels/pieces";
import { allProjects } from "./projects";

type Card = PieceView & { id: string; label: string; called: string; note?: string };
type Step = 1 | -1;
type Move = (card: Card, status: WorkflowStatus) => void;

// The button that has moved a card last. In the next column it is another one, to which whoever uses the keys goes on.
type Pressed = { card: string; step: Step };

// More than these are shown when they are asked for, as many again each time.
const FIRST = 20;
const order = Object.keys(workflowStatuses) as WorkflowStatus[];

// The next status in a direction that a piece can be moved to by hand.
function neighbour(status: WorkflowStatus, step: Step) {
    const ways =
        step === 1 ? order.slice(order.indexOf(status) + 1) : order.slice(0, order.indexOf(status)).reverse();
    return ways.find((other) => other !== "ARCHIVED" && statusesSetByHand.includes(other));
}

type ArrowProps = { card: Card; step: Step; onMove: Move; pressed: RefObject<Pressed | null> };

function Arrow({ card, step, onMove, pressed }: ArrowProps) {
    const target = neighbour(card.piece.status, step);
    const none = step === 1 ? "El siguiente paso se hace en Revisión o Montaje" : "No hay estado anterior";
    const goOn = useCallback(
        (button: HTMLElement | null) => {
            const { current: last } = pressed;
            if (last?.card === card.id && last.step === step) catchFocus(button);
        },
        [card.id, step, pressed],
    );
    return (
        <IconButton
            size="sm"
            icon={step === 1 ? "chevronRight" : "chevronLeft"}
            label={target ? `Mover ${card.called} a ${workflowStatuses[target]}` : none}
            disabled={!target}
            ref={goOn}
            onClick={({ detail }) => {
                if (!target) return;
                pressed.current = detail === 0 ? { card: card.id, step } : null;
                onMove(card, target);
            }}
        />
    );
}

function PieceCard({ card, ...move }: Omit<ArrowProps, "step">) {
    const address = useAddress("archivo");
    const { piece, project_name: project, note } = card;
    return (
        <div className="archive-card">
            <button type="button" onClick={() => address.put({ pieza: piece.id }, { replace: true })}>
                {piece.title}
            </button>
            <p className="muted">
                {[note, project, piece.scheduled_for && formatDay(piece.scheduled_for)]
                    .filter(Boolean)
                    .join(" · ")}
            </p>
            <div className="vm-row">
                <StatusChip compact status={piece.review_status} />
                <span className="archive-card__arrows">
                    <Arrow card={card} step={-1} {...move} />
                    <Arrow card={card} step={1} {...move} />
                </span>
            </div>
        </div>
    );
}

const all = (label: string) => ({ value: "", label });

export function Board() {
    const [chosenProject, setProject] = useKept("proyecto del tablero", "");
    const [chosenLine, setLine] = useKept("línea del tablero", "");
    const [showsArchived, setShowsArchived] = useKept("archivadas del tablero", false);
    const pressed = useRef<Pressed>(null);
    const [rooms, setRooms] = useState<Partial<Record<WorkflowStatus, number>>>({});
    const tree = useMethod("library.tree", {}, { changes: ["project", "line"] });
    const projects =
        tree.data && allProjects(tree.data).map(({ project: { id, name } }) => ({ value: id, label: name }));
    const lines = useMethod("store.lines", {}, { changes: ["line"] }).data?.map(({ id, name }) => ({
        value: id,
        label: name,
    }));
    const project = inForce(chosenProject, projects);
    const line = inForce(chosenLine, lines);
    const board = useMethod(
        "library.kanban",
        { project_id: project || null, line_id: line || null, include_archived: showsArchived },
        { changes: ["piece", "project"] },
    );
    const move = useAction(async (card: Card, status: WorkflowStatus) => {
        if (status === card.piece.status) return;
        await rpc("library.piece_update", { id: card.id, patch: { status } });
        notify.ok(`${card.called} pasa a ${workflowStatuses[status]}`);
    });
    const columns = useMemo(() => {
        const titles = new Set<string>();
        const shared = new Set<string>();
        for (const { piece } of (board.data ?? []).flatMap(({ pieces }) => pieces))
            (titles.has(piece.title) ? shared : titles).add(piece.title);
        return (board.data ?? []).map(({ status, pieces }) => {
            const room = rooms[status] ?? FIRST;
            const shown = pieces.slice(0, room);
            const rest = pieces.length - shown.length;
            const notes = tellApart(shown.map(({ piece }) => piece));
            return {
                id: status,
                title: workflowStatuses[status],
                items: shown.map((view) => {
                    const { id, title } = view.piece;
                    const note = notes.get(id);
                    const called = shared.has(title) ? `«${title}» (${note})` : `«${title}»`;
                    return { ...view, id, label: title, note, called };
                }),
                total: pieces.length,
                isClosed: !statusesSetByHand.includes(status),
                more: rest > 0 && (
                    <Button size="sm" onClick={() => setRooms((last) => ({ ...last, [status]: 2 * room }))}>
                        {moreOf(rest)}
                    </Button>
                ),
            };
        });
    }, [board.data, rooms]);
    const cardOf = (id: string) => columns.flatMap(({ items }) => items).find((card) => card.id === id);
    return (
        <div className="archive-board">
            <div className="vm-fields">
                <Select
                    label="Proyecto"
                    options={[all("Todos los proyectos"), ...(projects ?? [])]}
                    value={project}
                    onChange={({ target }) => setProject(target.value)}
                />
                <Select
                    label="Línea editorial"
                    options={[all("Todas las líneas"), ...(lines ?? [])]}
                    value={line}
                    onChange={({ target }) => setLine(target.value)}
                />
                <Switch label="Ver archivadas" checked={showsArchived} onCheckedChange={setShowsArchived} />
            </div>
            <Loaded from={board} label="Cargando tablero…">
                {() => (
                    <>
                        {columns.every(({ total }) => total === 0) && (
                            <p className="muted">
                                No hay piezas con estos filtros. El tablero sigue el recorrido de cada pieza:
                                propuesta, investigación, guion, grabación, montaje, revisión, aprobación y
                                exportación.
                            </p>
                        )}
                        <SortableBoard<Card>
                            columns={columns}
                            onMove={(id, status) => {
                                const card = cardOf(id);
                                if (card) move.run(card, status as WorkflowStatus);
                            }}
                        >
                            {(card) => <PieceCard card={card} onMove={move.run} pressed={pressed} />}
                        </SortableBoard>
                    </>
                )}
            </Loaded>
            <p className="muted">
                «Aprobada» y «Exportada» no se asignan a mano: las fijan tu firma en Revisión y una
                exportación validada en Montaje.
            </p>
        </div>
    );
}
