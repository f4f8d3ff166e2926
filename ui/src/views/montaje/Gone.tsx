import { type ReactNode, useEffect } from "react";
import { Link } from "react-router";
import { useAddress } from "../../hooks/useAddress";
import { useMethod } from "../../hooks/useMethod";
import { buttonClass } from "../../kit/Button";
import { Loaded } from "../../kit/Loaded";
import { Empty } from "../../kit/Page";
import { viewAddress } from "../../labels/addresses";

export function Gone({ what, isPage }: { what: "Esta grabación" | "Esta pieza"; isPage?: boolean }) {
    return (
        <Empty
            icon="scissors"
            isPage={isPage}
            title={`${what} ya no está`}
            body="Puede que se haya eliminado, o que el enlace sea de otro equipo."
            action={
                <Link to={viewAddress("montaje")} className={buttonClass({ variant: "primary" })}>
                    Ver las grabaciones
                </Link>
            }
        />
    );
}

// For an address that names a piece without its recording, or with another one.
export function PieceLookup({ id, otherwise }: { id: string; otherwise: ReactNode }) {
    const address = useAddress("montaje");
    const piece = useMethod("store.piece", { id }, { changes: ["piece"] });
    const session = piece.data?.session_id;
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each recording
    useEffect(() => {
        if (session) address.put({ sesion: session }, { replace: true });
    }, [session]);
    if (piece.error?.isGone) return otherwise;
    return (
        <Loaded from={piece} label="Abriendo la pieza…">
            {({ title }) =>
                session ? null : (
                    <Empty
                        icon="clapper"
                        isPage
                        title={`«${title}» no tiene grabación`}
                        body="Grábala en el plató para montarla aquí."
                        action={
                            <Link to={viewAddress("plato")} className={buttonClass({ variant: "primary" })}>
                                Ir al plató
                            </Link>
                        }
                    />
                )
            }
        </Loaded>
    );
}
