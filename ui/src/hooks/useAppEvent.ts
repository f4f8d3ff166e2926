import { useEffect, useEffectEvent } from "react";
import type { AppEvent } from "../api/contracts";
import { onAppEvent } from "../api/events";

type Payload<Type extends AppEvent["type"]> = Extract<AppEvent, { type: Type }>["payload"];

// Calls back for every event of a type while the component is shown. Stored data needs none: useMethod follows it.
export function useAppEvent<Type extends AppEvent["type"]>(
    type: Type,
    onEvent: (payload: Payload<Type>) => void,
) {
    const receive = useEffectEvent((event: AppEvent) => {
        if (event.type === type) onEvent(event.payload as Payload<Type>);
    });
    useEffect(() => onAppEvent((event) => receive(event)), []);
}
