import { Link } from "react-router";
import { buttonClass } from "../../kit/Button";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";
import { useLacksCloudKey } from "./providers";

// For whoever has chosen the cloud, but can't be let in. Nothing where there is a key.
export function MissingCloudKey() {
    if (!useLacksCloudKey()) return null;
    return (
        <Notice
            tone="warn"
            title="Falta la clave de Vellamor Cloud"
            body="Sin ella no se envía ningún audio ni se transcribe en la nube."
            action={
                <Link className={buttonClass()} to={addresses.settings("cloud")}>
                    Añadir la clave
                </Link>
            }
        />
    );
}
