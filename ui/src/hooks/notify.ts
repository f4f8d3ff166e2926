import { create } from "zustand";
import { RpcError } from "../api/rpc";
import type { NoticeTone } from "../kit/Notice";

type NoticeAction = { label: string; run: () => void };

export type NoticeItem = {
    id: number;
    tone: NoticeTone;
    title: string;
    body?: string;
    action?: NoticeAction;
};

const MOST_SHOWN = 4;
const LONGEST_SILENCE = 1_000;

// A block notice stays until the user closes it.
const lifetimes: Partial<Record<NoticeTone, number>> = { info: 5_000, ok: 5_000, warn: 9_000 };

export const useNotices = create<{ items: NoticeItem[] }>(() => ({ items: [] }));

export function dismissNotice(id: number) {
    useNotices.setState(({ items }) => ({ items: items.filter((item) => item.id !== id) }));
}

let lastId = 0;

function push(notice: Omit<NoticeItem, "id">, lifetime = lifetimes[notice.tone]) {
    const id = ++lastId;
    // What is told again takes the place of the first.
    const isOther = ({ title, body }: NoticeItem) => title !== notice.title || body !== notice.body;
    useNotices.setState(({ items }) => ({
        items: [...items.filter(isOther), { ...notice, id }].slice(-MOST_SHOWN),
    }));
    if (lifetime) setTimeout(() => dismissNotice(id), lifetime);
    return id;
}

const show = (tone: NoticeTone) => (title: string, body?: string, action?: NoticeAction) =>
    push({ tone, title, body, action });

const blockingCodes = ["PRIVACY_BLOCKED", "EGRESS_BLOCKED", "REVIEW_REQUIRED"];

type ErrorOptions = { title?: string; action?: NoticeAction };

export const notify = {
    info: show("info"),
    ok: show("ok"),
    warn: show("warn"),
    block: show("block"),

    // Stays until the function that it gives is called. What ends soon is not worth a notice.
    waiting(title: string, body: string, action: NoticeAction) {
        let id: number | undefined;
        const timer = setTimeout(() => {
            id = push({ tone: "info", title, body, action }, 0);
        }, LONGEST_SILENCE);
        return () => {
            clearTimeout(timer);
            if (id) dismissNotice(id);
        };
    },

    // What the user cancelled needs no notice.
    error(failure: unknown, { title, action }: ErrorOptions = {}) {
        const known = failure instanceof RpcError ? failure : null;
        if (known?.code === "CANCELLED") return;
        const heading = title ?? known?.message ?? "No se ha podido completar la operación";
        const remedy = known?.remedy;
        const mend = remedy && {
            label: remedy.label,
            run: () => void remedy.run().catch((other) => notify.error(other)),
        };
        const message = failure instanceof Error && failure.message !== heading && failure.message;
        push({
            tone: known && blockingCodes.includes(known.code) ? "block" : "warn",
            title: heading,
            body: [message, known?.recovery].filter(Boolean).join(" ") || undefined,
            action: action ?? mend ?? undefined,
        });
    },
};
