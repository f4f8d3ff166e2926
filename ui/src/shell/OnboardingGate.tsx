import type { ReactNode } from "react";
import { Navigate } from "react-router";
import { useMethod } from "../hooks/useMethod";
import { Spinner } from "../kit/Progress";

// A new user begins with the welcome view.
export function OnboardingGate({ children }: { children: ReactNode }) {
    const { data: profile, isPending } = useMethod("store.brand_profile", {}, { changes: ["brand_profile"] });
    if (isPending)
        return (
            <div className="shell-waiting">
                <Spinner label="Abriendo tu estudio…" />
            </div>
        );
    // Without an answer it is better to show the home view than to send somebody back to the beginning.
    if (profile !== undefined && !profile?.onboarding_completed_at)
        return <Navigate to="/bienvenida" replace />;
    return children;
}
