import { type ReactNode, useLayoutEffect, useState } from "react";
import { Navigate } from "react-router";
import { rpc } from "../api/rpc";
import { Spinner } from "../kit/Progress";

// A new user begins with the welcome view. It is asked anew each time: who has just been welcomed must not be sent
// back by an older answer.
export function OnboardingGate({ children }: { children: ReactNode }) {
    const [isNew, setIsNew] = useState<boolean>();
    useLayoutEffect(() => {
        rpc("store.brand_profile").then(
            (profile) => setIsNew(!profile?.onboarding_completed_at),
            // Without an answer the home view is the better guess.
            () => setIsNew(false),
        );
    }, []);
    if (isNew === undefined)
        return (
            <div className="shell-waiting">
                <Spinner label="Abriendo tu estudio…" />
            </div>
        );
    return isNew ? <Navigate to="/bienvenida" replace /> : children;
}
