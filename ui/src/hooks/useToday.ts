import { useEffect, useState } from "react";
import { today } from "../kit/days";

const BETWEEN_LOOKS = 30_000;

// The day that it is, also for who has the view open when the next one begins.
export function useToday() {
    const [day, setDay] = useState(today);
    useEffect(() => {
        const timer = setInterval(() => setDay(today()), BETWEEN_LOOKS);
        return () => clearInterval(timer);
    }, []);
    return day;
}
