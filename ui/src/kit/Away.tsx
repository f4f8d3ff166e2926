import { useEffect, useEffectEvent, useState } from "react";
import { Button } from "./Button";
import { Notice } from "./Notice";

// Between two looks whether it is back.
const REST = 3_000;

type Props = {
    title: string;
    // The disk, the folder or the file that isn't there.
    place: string;
    // Looks for it, and goes on if it is back.
    look: () => Promise<unknown>;
};

// Stands in the place of what can't be shown while its disk is unplugged or its folder was moved, and goes on by itself.
export function Away({ title, place, look }: Props) {
    const [busy, setBusy] = useState(false);
    const tryAgain = useEffectEvent(() => look().catch(() => {}));
    useEffect(() => {
        let isLooking = false;
        const timer = setInterval(async () => {
            if (isLooking) return;
            isLooking = true;
            await tryAgain();
            isLooking = false;
        }, REST);
        return () => clearInterval(timer);
    }, []);
    async function lookNow() {
        setBusy(true);
        await look().catch(() => {});
        setBusy(false);
    }
    return (
        <Notice
            tone="warn"
            title={title}
            body={
                <>
                    No se encuentra <span className="mono">{place}</span>
                </>
            }
            recovery="Si está en un disco externo, conéctalo: esto seguirá solo en cuanto esté. Si has movido o renombrado la carpeta del proyecto, enlázala de nuevo en su ficha de Archivo."
            action={
                <Button size="sm" icon="refresh" busy={busy} onClick={lookNow}>
                    Reintentar
                </Button>
            }
        />
    );
}
