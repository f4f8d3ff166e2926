import { useState } from "react";
import { isInWebview } from "../../../api/connection";
import type {
    BackupRestoreResult,
    BackupSummary,
    BackupVerifyResult,
    MissingMedia,
} from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { FolderField } from "../../../features/files/FolderField";
import { queueInTurn, resultOf } from "../../../hooks/jobs";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { count, formatDate, formatSize } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { Table } from "../../../kit/Table";
import { RestoreCopy } from "./RestoreCopy";

const MOST_NAMES = 5;
const named = (lead: string, names: string[]) =>
    names.length > 0 ? ` ${lead}: ${names.slice(0, MOST_NAMES).join(", ")}.` : "";

const isIncomplete = ({ files }: MissingMedia) => files > 0;

// What a full copy should have held.
function lacking(missing: MissingMedia[]) {
    const incomplete = named(
        "Están incompletas",
        missing
            .filter(isIncomplete)
            .map(
                ({ recordings, files }) =>
                    `«${recordings}» (faltaba${files === 1 ? "" : "n"} ${count(files, "archivo", "archivos")})`,
            ),
    );
    return lackingFolders(missing.filter((place) => !isIncomplete(place))) + incomplete;
}

function lackingFolders(missing: MissingMedia[]) {
    const recordings = missing.flatMap((place) => place.recordings);
    if (recordings.length === 0)
        return named(
            "No estaban en disco al hacerla",
            missing.map(({ path }) => path),
        );
    // With a project's folder, its pictures and exports are missing too.
    return named(
        `No contiene ${count(recordings.length, "grabación ni lo demás de su carpeta, que no estaba", "grabaciones ni lo demás de sus carpetas, que no estaban")} en disco`,
        recordings.map((title) => `«${title}»`),
    );
}

function titleOf({ passed, copy }: BackupVerifyResult) {
    if (!passed) return "La copia no supera la verificación";
    return copy.missing.length === 0 ? "Copia íntegra" : "Copia incompleta";
}

type VerifiedProps = { result: BackupVerifyResult; onRestore: () => void };

function Verified({ result, onRestore }: VerifiedProps) {
    const {
        dir,
        passed,
        schema_compatible: isCompatible,
        note,
        files_checked: files,
        missing,
        mismatched,
        copy,
    } = result;
    const isRestorable = passed && isCompatible;
    // It may have been deleted since then, or its disk taken out.
    const isThere = useMethod("library.copy_around", { dir }, { changes: ["backup"], isFleeting: true });
    if (isThere.isPending) return null;
    if (isThere.data !== dir)
        return (
            <Notice
                tone="warn"
                role="status"
                title="La copia que verificaste ya no está en su sitio"
                body={dir}
            />
        );
    return (
        <Notice
            tone={isRestorable && copy.missing.length === 0 ? "ok" : "warn"}
            title={titleOf(result)}
            body={`${note} Archivos comprobados: ${files}.${named("Faltan", missing)}${named("No coinciden", mismatched)}${lacking(copy.missing)}`}
            action={
                isRestorable && (
                    <Button decides size="sm" onClick={onRestore}>
                        Restaurar…
                    </Button>
                )
            }
        />
    );
}

function Restored({ result }: { result: BackupRestoreResult }) {
    const {
        media_conflicts: conflicts,
        broken,
        safety_backup_dir: before,
        to_sign_again: again,
        other_settings: others,
    } = result;
    return (
        <Notice
            tone={conflicts.length + broken.length === 0 ? "ok" : "warn"}
            title="Resultado de la restauración"
            body={[
                `${result.tables_restored} tablas y ${result.rows_restored} registros restaurados; ${count(result.media_files_copied, "archivo de medios copiado", "archivos de medios copiados")}.`,
                conflicts.length > 0 &&
                    `${count(conflicts.length, "archivo existente con contenido distinto NO se ha", "archivos existentes con contenido distinto NO se han")} sobrescrito.`,
                broken.length > 0
                    ? `Hay ${count(broken.length, "referencia rota", "referencias rotas")}: revisa «Referencias rotas».`
                    : "Al terminar no había referencias rotas.",
                again === null
                    ? "No se ha podido comprobar qué piezas se firmaron en otro equipo: el llavero no estaba disponible."
                    : again > 0 &&
                      `${count(again, "pieza se aprobó", "piezas se aprobaron")} en otro equipo y hay que firmarlas de nuevo: están en Inicio.`,
                others.length > 0 &&
                    `La copia tenía otros ajustes, y se quedan los de este equipo: ${new Intl.ListFormat("es").format(others)}.`,
            ]
                .filter(Boolean)
                .join(" ")}
            recovery={`Copia previa: ${before}`}
        />
    );
}

function useCopying(destination: string, onDone: () => unknown) {
    const [isFull, setIsFull] = useState(false);
    const copy = useAction(async (withMedia: boolean) => {
        setIsFull(withMedia);
        const wanted = { include_media: withMedia, dest_dir: destination.trim() || null };
        const queued = await queueInTurn("backup", () => rpc("library.backup_create", wanted));
        const made = await resultOf<BackupSummary | null>(queued).finally(onDone);
        if (!made) return;
        const { files, total_bytes: bytes, dir, missing } = made;
        const told = `${count(files, "archivo", "archivos")} · ${formatSize(bytes)} · ${dir}`;
        if (missing.length === 0) notify.ok("Copia de seguridad terminada", told);
        else
            notify.block(
                "La copia ha terminado, pero no está completa",
                `${lacking(missing).trim()} ${told}`,
            );
    });
    return { ...copy, isFull };
}

export function Copies() {
    const copies = useMethod("library.backups", {}, { changes: ["backup"] });
    const [destination, setDestination] = useKept("destino de las copias", "");
    const [other, setOther] = useState("");
    const [verified, setVerified] = useKept<BackupVerifyResult | null>("copia verificada", null);
    const [restored, setRestored] = useKept<BackupRestoreResult | null>("copia restaurada", null);
    const [chosen, setChosen] = useState<BackupSummary | null>(null);
    const [verifying, setVerifying] = useState("");
    const copy = useCopying(destination, copies.refetch);
    const verify = useAction(async (dir: string) => {
        setVerifying(dir);
        setVerified(null);
        setVerified(await rpc("library.backup_verify", { dir }));
    });
    return (
        <Panel title="Copias de seguridad">
            <div className="vm-stack">
                <p>
                    Una copia contiene la biblioteca (guiones, fuentes, afirmaciones, piezas, ajustes) y una
                    lista con la que se comprueba que cada archivo sigue intacto. La copia completa añade las
                    carpetas de proyecto, originales incluidos.
                </p>
                <div className="vm-row">
                    <Button
                        variant="primary"
                        icon="save"
                        disabled={copy.busy}
                        busy={copy.busy && !copy.isFull}
                        onClick={() => copy.run(false)}
                    >
                        Copiar la biblioteca
                    </Button>
                    <Button
                        icon="save"
                        disabled={copy.busy}
                        busy={copy.busy && copy.isFull}
                        onClick={() => copy.run(true)}
                    >
                        Copia completa con medios
                    </Button>
                </div>
                {isInWebview && (
                    <p className="muted">
                        {destination || "Destino: carpeta «copias» dentro de tus datos de Vellamor"}
                    </p>
                )}
                <FolderField
                    label="Destino (opcional)"
                    hint="Por defecto, la carpeta «copias» dentro de los datos de Vellamor."
                    placeholder="/ruta/a/un/disco/externo"
                    choose="Elegir otro destino…"
                    value={destination}
                    onChange={setDestination}
                    action={{
                        label: "Autorizar destino",
                        run: (folder) => {
                            setDestination(folder);
                            if (!isInWebview) notify.ok("Carpeta autorizada como destino");
                        },
                    }}
                />
                <Loaded from={copies} label="Buscando copias…">
                    {(list) =>
                        list.length === 0 ? (
                            <p className="muted">
                                En la carpeta por defecto no hay ninguna copia que se pueda usar.
                            </p>
                        ) : (
                            <Table
                                columns={[
                                    "Fecha",
                                    "Contenido",
                                    "Tamaño",
                                    <span key="actions" className="sr-only">
                                        Acciones
                                    </span>,
                                ]}
                            >
                                {list.map((one) => (
                                    <tr key={one.dir}>
                                        <td>
                                            {formatDate(one.created_at, { time: true })}
                                            <p className="mono muted archive-path">{one.dir}</p>
                                        </td>
                                        <td>
                                            {one.include_media ? "Biblioteca y medios" : "Solo biblioteca"} ·{" "}
                                            {count(one.files, "archivo", "archivos")}
                                            {one.missing.length > 0 && (
                                                <p className="archive-lacking">{lacking(one.missing)}</p>
                                            )}
                                        </td>
                                        <td>{formatSize(one.total_bytes)}</td>
                                        <td>
                                            <div className="vm-row">
                                                <Button
                                                    size="sm"
                                                    disabled={verify.busy}
                                                    busy={verify.busy && verifying === one.dir}
                                                    onClick={() => verify.run(one.dir)}
                                                >
                                                    Verificar
                                                </Button>
                                                <Button decides size="sm" onClick={() => setChosen(one)}>
                                                    Restaurar…
                                                </Button>
                                            </div>
                                        </td>
                                    </tr>
                                ))}
                            </Table>
                        )
                    }
                </Loaded>
                <FolderField
                    label="Verificar una copia de otra carpeta"
                    placeholder="/ruta/a/copia-AAAAMMDD-HHMMSS"
                    choose="Verificar una copia de otra carpeta…"
                    disabled={verify.busy}
                    value={other}
                    onChange={setOther}
                    action={{ label: "Verificar", run: verify.run }}
                />
                {verified && <Verified result={verified} onRestore={() => setChosen(verified.copy)} />}
                {restored && <Restored result={restored} />}
            </div>
            {chosen && (
                <RestoreCopy
                    copy={chosen}
                    onClose={() => setChosen(null)}
                    onRestored={(result) => {
                        setRestored(result);
                        setChosen(null);
                        void copies.refetch();
                    }}
                />
            )}
        </Panel>
    );
}
