import { useEffect, useState } from "react";

// The value as it was before it last changed, until nothing has changed for so many milliseconds: nobody wants an answer
// for each letter.
export function useSettled<Value>(value: Value, pause = 150) {
    const [settled, setSettled] = useState(value);
    useEffect(() => {
        const timer = setTimeout(() => setSettled(value), pause);
        return () => clearTimeout(timer);
    }, [value, pause]);
    return settled;
}
