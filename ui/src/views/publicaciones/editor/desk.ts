import { createContext, useContext } from "react";
import type {
    PublicationAiKind,
    PublicationAiStatus,
    PublicationCheck,
    SourceRecord,
} from "../../../api/contracts";
import type { RpcError } from "../../../api/rpc";
import type { Measured } from "../text/measure";
import type { Draft } from "./draft";
import type { PublicationActions } from "./useActions";
import type { AiHelp } from "./useAiHelp";
import type { Editing, OpenPublication } from "./usePublication";

// The open publication, for all that stands around its text. It may be a moment behind the letters.
export type Desk = {
    draft: Draft;
    isReadOnly: boolean;
    // While what was typed isn't stored yet, this is of the last text.
    check: PublicationCheck | undefined;
    // Why the last one failed: what `check` says then is of an older text.
    unchecked: RpcError | null;
    measured: Measured;
    labels: Map<string, string>;
    // In which the author writes, or wrote last. Never a line of the mail.
    active: string | null;
    editing: Editing;
    save: OpenPublication["document"]["save"];
    flush: () => Promise<void>;
    // After a change that nobody announces.
    refresh: () => Promise<unknown>;
    replace: OpenPublication["replace"];
    actions: PublicationActions;
    ai: AiHelp;
    onOpen: (id: string) => void;
    linkSource: () => void;
    cite: (source: SourceRecord) => void;
};

export const DeskContext = createContext<Desk | null>(null);

export function useDesk() {
    const desk = useContext(DeskContext);
    if (!desk) throw new Error("There is no open publication here.");
    return desk;
}

// What the buttons call it.
export const engineOf = (status: PublicationAiStatus | undefined) => (status?.claude ? "Claude" : "IA");

export const isOffered = (status: PublicationAiStatus | undefined, kind: PublicationAiKind) =>
    (status?.available && status.tasks.some((task) => task.kind === kind && task.available)) ?? false;
