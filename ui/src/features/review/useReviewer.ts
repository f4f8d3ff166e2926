import { create } from "zustand";
import { useMethod } from "../../hooks/useMethod";

// Until the program ends, in all views.
const useTypedName = create<{ name: string | null }>(() => ({ name: null }));

const setName = (name: string) => useTypedName.setState({ name });

// The name of whoever answers for claims and pieces: the user's own, until another is typed. Who confirms also signs.
export function useReviewer() {
    const typed = useTypedName(({ name }) => name);
    const identity = useMethod("identity.get", {}, { changes: ["identity"] });
    return [typed ?? identity.data?.display_name ?? "", setName] as const;
}
