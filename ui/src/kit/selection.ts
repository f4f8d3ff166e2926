// What the keys and the mouse make of the selection of a list: a plain choice takes one, Ctrl adds or removes one, and
// Shift takes all up to where the last choice began.
export type Selection = { ids: ReadonlySet<string>; active: string | null; anchor: string | null };

export const nothing: Selection = { ids: new Set(), active: null, anchor: null };

type How = { toggle?: boolean; range?: boolean };

export function choose(
    { ids, anchor }: Selection,
    order: string[],
    id: string,
    { toggle, range }: How,
): Selection {
    if (range && anchor !== null && order.includes(anchor)) {
        const [from, to] = [order.indexOf(anchor), order.indexOf(id)].sort((one, other) => one - other);
        return { ids: new Set(order.slice(from, to + 1)), active: id, anchor };
    }
    if (!toggle) return { ids: new Set([id]), active: id, anchor: id };
    const changed = new Set(ids);
    if (!changed.delete(id)) changed.add(id);
    return { ids: changed, active: id, anchor: id };
}
