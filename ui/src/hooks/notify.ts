import { create } from "zustand";
import { RpcError } from "../api/rpc";
import type { NoticeTone } from "../kit/Notice";
import { overlayRoot } from "../kit/overlays";

type NoticeAction = { label: string; run: () => void };

// What is true now, and what can be done about it. While the promise lasts the button is busy.
export type StateNotice = {
    tone: NoticeTone;
    title: string;
    body?: string;
    action?: { label: string; run: () => unknown };
};

export type NoticeItem = {
    id: number;
    tone: NoticeTone;
    title: string;
    body?: string;
    action?: NoticeAction;
    // Stays until the user sends it away, or until what it tells of has ended.
    stays: boolean;
    // Another one may say the same of something else.
    isOwn?: boolean;
    // It says what is true of this, and goes when that ends.
    state?: string;
    // What it tells of was begun there, and matters nowhere else.
    where?: Where;
};

// The address of the page, and the dialog that is open, or the page.
type Where = { place: string; root: HTMLElement };

export const currentPlace = () => window.location.pathname + window.location.search;

// Whoever has closed the dialog finds it in the view. Other dialogs and views ask about something else.
export const isSeenIn = ({ where }: NoticeItem, place: string, root: HTMLElement) =>
    !where ||
    (where.place === place && (where.root === root || (root === document.body && !where.root.isConnected)));

const MOST_PASSING = 3;
const LONGEST_SILENCE = 1_000;
const LIFETIME = 5_000;
// After somebody has looked at it.
const LINGERS = 1_500;

export const useNotices = create<{ items: NoticeItem[] }>(() => ({ items: [] }));

// States of which the user wants to hear nothing more until they change, with what was said of them.
const sentAway = new Map<string, string>();
const textOf = ({ tone, title, body }: StateNotice) => JSON.stringify([tone, title, body]);

export function dismissNotice(id: number) {
    const { items } = useNotices.getState();
    const gone = items.find((item) => item.id === id);
    if (gone?.state) sentAway.set(gone.state, textOf(gone));
    useNotices.setState({ items: items.filter((item) => item !== gone) });
}

// What the button of a state does, as it was told last.
const steps = new Map<string, () => unknown>();

let lastId = 0;
// The lists that somebody looks at.
const lookedAt = new Set<unknown>();
const overdue = new Set<number>();

// While the pointer or the focus is on one of them, none goes, in whichever list.
export function holdNotices(list: unknown, isLookedAt: boolean) {
    if (isLookedAt) lookedAt.add(list);
    else lookedAt.delete(list);
    if (lookedAt.size > 0) return;
    for (const id of overdue) setTimeout(() => leave(id), LINGERS);
    overdue.clear();
}

function leave(id: number) {
    if (lookedAt.size > 0) overdue.add(id);
    else dismissNotice(id);
}

function push(notice: Omit<NoticeItem, "id">) {
    const id = ++lastId;
    // What is told again takes the place of the first.
    const isOther = ({ title, body, isOwn }: NoticeItem) =>
        isOwn || title !== notice.title || body !== notice.body;
    useNotices.setState(({ items }) => {
        const all = [...items.filter(isOther), { ...notice, id }];
        const passing = all.filter(({ stays }) => !stays).slice(-MOST_PASSING);
        return { items: all.filter((item) => item.stays || passing.includes(item)) };
    });
    if (!notice.stays) setTimeout(() => leave(id), LIFETIME);
    return id;
}

// What went wrong, or offers something to do, waits for whoever looks away for a while.
const show = (tone: NoticeTone) => (title: string, body?: string, action?: NoticeAction) =>
    push({ tone, title, body, action, stays: tone === "warn" || tone === "block" || Boolean(action) });

const blockingCodes = ["PRIVACY_BLOCKED", "EGRESS_BLOCKED", "REVIEW_REQUIRED"];

type ErrorOptions = {
    title?: string;
    action?: NoticeAction;
    // Does once more what has failed. Offered where that may help.
    again?: () => unknown;
    // Where it was begun. Whoever is elsewhere by now is told wherever he is.
    place?: string;
    // What has failed. It is told once, until over() says that it went well.
    about?: string;
};

const failures = new Map<string, () => void>();

// The button that puts a failure right, and then does again what had only lacked the permission.
export function remedyOf({ remedy }: RpcError, again?: () => unknown): NoticeAction | undefined {
    if (!remedy) return undefined;
    const { label, run, isPermission } = remedy;
    const mend = async () => {
        if ((await run()) !== null && isPermission) await again?.();
    };
    return { label, run: () => void mend().catch((failure) => notify.error(failure)) };
}

export const notify = {
    info: show("info"),
    ok: show("ok"),
    warn: show("warn"),
    block: show("block"),

    // Stays until the function that it gives is called. What ends soon is not worth a notice.
    waiting(title: string, body: string, action: NoticeAction) {
        let id: number | undefined;
        const timer = setTimeout(() => {
            id = push({ tone: "info", title, body, action, stays: true, isOwn: true });
        }, LONGEST_SILENCE);
        return () => {
            clearTimeout(timer);
            if (id) dismissNotice(id);
        };
    },

    // What is true of something from now on, whose name no other has: null if there is nothing to say, undefined while
    // that isn't known. In a view, useNotice does it.
    state(name: string, notice: StateNotice | null | undefined) {
        const { items } = useNotices.getState();
        const shown = items.find(({ state }) => state === name);
        if (notice === null) sentAway.delete(name);
        if (notice?.action) steps.set(name, notice.action.run);
        else steps.delete(name);
        const text = notice && textOf(notice);
        const label = notice?.action?.label;
        const action = label ? { label, run: () => steps.get(name)?.() } : undefined;
        if (shown && textOf(shown) === text) {
            if (shown.action?.label !== label)
                useNotices.setState({
                    items: items.map((item) => (item === shown ? { ...shown, action } : item)),
                });
            return;
        }
        if (shown) useNotices.setState({ items: items.filter((item) => item !== shown) });
        if (!notice || sentAway.get(name) === text) return;
        sentAway.delete(name);
        push({ ...notice, action, state: name, stays: true, isOwn: true });
    },

    // What the user cancelled needs no notice. Gives a function that takes it back, for when it went well after all.
    error(failure: unknown, { title, action, again, place, about }: ErrorOptions = {}) {
        // What the browser says of its own failures is no text for the user.
        const known = failure instanceof RpcError ? failure : null;
        if (known?.code === "CANCELLED") return () => {};
        const retry = again && known?.retryable ? { label: "Reintentar", run: again } : undefined;
        const tone = known && blockingCodes.includes(known.code) ? "block" : "warn";
        const body = [title && known?.message, known?.recovery].filter(Boolean).join(" ") || undefined;
        const heading = title ?? known?.message ?? "No se ha podido completar la operación";
        const isThere = place !== undefined && place === currentPlace();
        const id = push({
            tone,
            title: heading,
            body,
            action: action ?? retry ?? (known ? remedyOf(known, again) : undefined),
            stays: true,
            where: isThere ? { place, root: overlayRoot() } : undefined,
        });
        const takeBack = () => dismissNotice(id);
        if (about) {
            notify.over(about);
            failures.set(about, takeBack);
        }
        return takeBack;
    },

    over(about: string) {
        failures.get(about)?.();
        failures.delete(about);
    },
};
