import { useMethod } from "../../hooks/useMethod";

// How many files of a finished take are gone. A disk may be taken out, or a folder emptied, at any moment after it.
export function useMissingFiles(session_id: string) {
    const { data, isLoading } = useMethod(
        "media.session_overview",
        { session_id },
        { changes: ["session", "project"] },
    );
    return { missing: data?.missing_files, isLoading };
}
