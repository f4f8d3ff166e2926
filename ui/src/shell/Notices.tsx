import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useLocation } from "react-router";
import { dismissNotice, holdNotices, isSeenIn, type NoticeItem, notify, useNotices } from "../hooks/notify";
import { Button, IconButton } from "../kit/Button";
import { Notice } from "../kit/Notice";
import { useOverlayRoot } from "../kit/overlays";
import { say, spokenText } from "../kit/say";
import "./notices.css";

// One that moves, as into a dialog that opens, is told once.
let lastTold = 0;

function Toast({ id, tone, title, body, action, state }: NoticeItem) {
    const [busy, setBusy] = useState(false);
    const element = useRef<HTMLDivElement>(null);
    useEffect(() => {
        if (id <= lastTold || !element.current) return;
        lastTold = id;
        say(spokenText(element.current), id);
    }, [id]);
    // A state stands until it has ended.
    async function act() {
        if (!state) dismissNotice(id);
        setBusy(true);
        try {
            await action?.run();
        } catch (failure) {
            notify.error(failure);
        } finally {
            setBusy(false);
        }
    }
    return (
        <div ref={element} className="vm-toast" data-told>
            <Notice
                tone={tone}
                title={title}
                body={body}
                action={
                    action && (
                        <Button size="sm" busy={busy} onClick={act}>
                            {action.label}
                        </Button>
                    )
                }
            />
            <IconButton icon="x" size="sm" label="Cerrar aviso" onClick={() => dismissNotice(id)} />
        </div>
    );
}

// Whoever has gone to a notice by keyboard and closed it goes on with the next one, and after the last where he was.
function useWayBack(items: NoticeItem[]) {
    const list = useRef<HTMLElement>(null);
    const cameFrom = useRef<EventTarget | null>(null);
    const isInside = useRef(false);

    // What is removed gives the focus to nobody, and so is still inside.
    useEffect(() => {
        function onFocusIn({ target, relatedTarget }: FocusEvent) {
            const isHere = list.current?.contains(target as Node) ?? false;
            if (isHere && !isInside.current) cameFrom.current = relatedTarget;
            isInside.current = isHere;
        }
        document.addEventListener("focusin", onFocusIn);
        return () => document.removeEventListener("focusin", onFocusIn);
    }, []);
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each notice that goes
    useEffect(() => {
        if (!isInside.current || document.activeElement !== document.body) return;
        const next = list.current?.querySelector("button") ?? cameFrom.current;
        if (next instanceof HTMLElement) next.focus({ preventScroll: true });
    }, [items]);
    return list;
}

function List({ label, className, items }: { label: string; className: string; items: NoticeItem[] }) {
    const isLookedAt = useRef({ byPointer: false, byFocus: false });
    function look(by: Partial<typeof isLookedAt.current>) {
        Object.assign(isLookedAt.current, by);
        holdNotices(isLookedAt, Object.values(isLookedAt.current).some(Boolean));
    }
    // Nor does anything leave the list when it moves, as into a dialog that opens.
    useEffect(() => () => holdNotices(isLookedAt, false), []);
    // One that goes takes the pointer's leave with it, and the last one the focus too.
    const shown = useRef(0);
    const count = items.length;
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time that some go
    useEffect(() => {
        if (count < shown.current)
            look(count === 0 ? { byPointer: false, byFocus: false } : { byPointer: false });
        shown.current = count;
    }, [count]);
    return (
        <section
            ref={useWayBack(items)}
            className={className}
            aria-label={label}
            // A click here takes nobody's caret away.
            onMouseDown={(event) => {
                if ((event.target as Element).closest("button")) event.preventDefault();
            }}
            onPointerMove={() => {
                if (!isLookedAt.current.byPointer) look({ byPointer: true });
            }}
            onPointerLeave={() => look({ byPointer: false })}
            onFocus={() => look({ byFocus: true })}
            onBlur={() => look({ byFocus: false })}
        >
            {items.map((item) => (
                <Toast key={item.id} {...item} />
            ))}
        </section>
    );
}

// Those that pass stand where nothing else is, in the top bar. Those that stay make themselves room below the view, or at
// the end of the dialog that is open.
export function Notices() {
    const { pathname, search } = useLocation();
    const root = useOverlayRoot();
    const all = useNotices((state) => state.items);
    const items = all.filter((item) => isSeenIn(item, pathname + search, root));
    // There is room for a few. What has just been told is among them.
    const staying = items.filter(({ stays }) => stays).reverse();
    const lasting = <List label="Avisos" className="vm-notices" items={staying} />;
    return (
        <>
            {createPortal(
                <List
                    label="Avisos breves"
                    className="vm-toasts"
                    items={items.filter(({ stays }) => !stays)}
                />,
                root,
            )}
            {root === document.body ? lasting : createPortal(lasting, root)}
        </>
    );
}
