import { create } from "zustand";
import { forgetUnread, unreadIn, useUnreadTexts } from "../kit/unread";
import { isSame, merge } from "./merge";
import { requireRead } from "./requireRead";
import { holdForm } from "./unsaved";

type Draft<Value> = { before: Value; value: Value };

const useDrafts = create<Record<string, Draft<unknown> | undefined>>(() => ({}));

function keep(name: string, draft: Draft<unknown> | undefined) {
    useDrafts.setState({ [name]: draft });
    holdForm(name, Boolean(draft));
}

type Source<Value> = { data: Value | undefined; refetch: () => Promise<unknown> };

// What the user fills in and stores with a button, and what useDocument is not for:
//
//     const profile = useMethod("editorial.profile_get", {}, { changes: ["brand_profile"] });
//     const form = useForm("perfil", profile, (profile, before) =>
//         rpc("editorial.profile_save", { profile, before }),
//     );
//     form.set({ full_name });
//
// His changes are found again after a visit elsewhere, and join what others store meanwhile. The program asks before it
// closes over them. With <FieldsOf value="perfil"> around its fields, that holds for what could not be read too, and
// nothing is stored until it can be.
export function useForm<Value extends object, Stored>(
    name: string,
    from: Source<Value>,
    store: (value: Value, before: Value) => Promise<Stored>,
) {
    useDrafts((drafts) => drafts[name]);
    useUnreadTexts();
    const draft = () => useDrafts.getState()[name] as Draft<Value> | undefined;
    const stored = from.data ?? draft()?.before;
    // As it is at this moment, for several changes of one event.
    function current() {
        const last = draft();
        return last && stored ? merge(last.before, last.value, stored) : stored;
    }
    const value = current();

    function set(changes: Partial<Value> | ((value: Value) => Partial<Value>)) {
        const last = current();
        if (!last || !stored) return;
        const next = { ...last, ...(typeof changes === "function" ? changes(last) : changes) };
        keep(name, isSame(next, stored) ? undefined : { before: stored, value: next });
    }

    // Gives what the function gave. If that fails, the changes stay.
    async function save() {
        requireRead(name);
        const sent = current();
        const sentDraft = draft();
        if (!sent || !stored) throw new Error("There is nothing to be stored yet.");
        const answer = await store(sent, stored);
        await from.refetch();
        // What was typed meanwhile stays.
        const last = draft();
        keep(name, last && last !== sentDraft ? { before: sent, value: last.value } : undefined);
        return answer;
    }

    return {
        value,
        // Asked anew each time: an action may just have settled the field that was being typed in.
        get isChanged() {
            return unreadIn(name) !== undefined || (Boolean(draft()) && !isSame(current(), stored));
        },
        set,
        save,
        discard() {
            forgetUnread(name);
            keep(name, undefined);
        },
    };
}
