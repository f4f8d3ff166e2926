import { useMethod } from "./useMethod";
import { ALL_LISTED } from "./wholeLists";

// All scripts that stand for themselves. How long they take follows the author's pace.
export const useScriptSummaries = (isWanted = true) =>
    useMethod("store.script_summaries", isWanted ? { limit: ALL_LISTED } : null, {
        changes: ["script", "piece", "brand_profile"],
    });
