import { type ReactNode, useLayoutEffect, useState } from "react";
import { Navigate } from "react-router";
import { rpc } from "../api/rpc";
import { Spinner } from "../kit/Progress";
import { welcome } from "../labels/navigation";

// Once true it stays true. That somebody is new is asked anew each time.
let isWelcomed = false;

export async function isNewUser() {
    try {
        const profile = await rpc("store.brand_profile");
        isWelcomed = Boolean(profile?.onboarding_completed_at);
        return !isWelcomed;
    } catch {
        // Without an answer the home view is the better guess.
        return false;
    }
}

// A new user begins with the welcome view.
export function OnboardingGate({ children }: { children: ReactNode }) {
    const [isNew, setIsNew] = useState(isWelcomed ? false : undefined);
    useLayoutEffect(() => {
        if (!isWelcomed) void isNewUser().then(setIsNew);
    }, []);
    if (isNew === undefined)
        return (
            <div className="shell-waiting">
                <Spinner label="Abriendo tu estudio…" />
            </div>
        );
    return isNew ? <Navigate to={welcome.to} replace /> : children;
}
