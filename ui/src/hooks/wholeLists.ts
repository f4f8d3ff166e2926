import { type Arguments, type MethodName, type Result, rpc } from "../api/rpc";
import { ideaGroups } from "../labels/ideas";
import { workflowStatuses } from "../labels/pieces";
import { sessionStates } from "../labels/recording";
import { scriptStatuses } from "../labels/scripts";

// As many as a list of the backend gives at most. Whoever searches in what he got needs all of them, and gets them.
export const ALL_LISTED = 10_000;

// It has no such end where only the records with one value are asked for.
const groups = {
    "store.ideas": { key: "status", values: Object.keys(ideaGroups) },
    "store.pieces": { key: "status", values: Object.keys(workflowStatuses) },
    "store.script_summaries": { key: "status", values: Object.keys(scriptStatuses) },
    "store.session_summaries": { key: "state", values: Object.keys(sessionStates) },
};

const isGrouped = (name: string): name is keyof typeof groups => name in groups;

// The newest ones first; those that the list had no room for follow, one group after the other.
async function withRest(name: keyof typeof groups, newest: { id: string }[]) {
    const { key, values } = groups[name];
    const all = await Promise.all(values.map((value) => rpc(name, { key, value })));
    const known = new Set(newest.map(({ id }) => id));
    return [...newest, ...all.flat().filter(({ id }) => !known.has(id))];
}

export async function readWhole<Name extends MethodName>(name: Name, args: Arguments<Name>) {
    const answer: Result<Name> = await rpc(name, ...([args] as never));
    const isCut = Array.isArray(answer) && answer.length === ALL_LISTED;
    return isCut && isGrouped(name) ? ((await withRest(name, answer)) as Result<Name>) : answer;
}
