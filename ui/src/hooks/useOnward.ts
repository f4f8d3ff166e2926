import { useState } from "react";
import { useNavigate } from "react-router";

const currentView = () => window.location.pathname.split("/")[1];

// Leads on to what an action has made. Whoever has gone to another view before it was done stays there.
export function useOnward() {
    const navigate = useNavigate();
    const [view] = useState(currentView);
    return (address: string) => {
        if (currentView() === view) navigate(address);
    };
}
