import { useSaid } from "./say";

// Read aloud, and not seen.
export function Said() {
    const text = useSaid((said) => said.text);
    return (
        <p className="sr-only" aria-live="polite">
            {text}
        </p>
    );
}
