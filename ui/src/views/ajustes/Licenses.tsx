import { useQuery } from "@tanstack/react-query";
import { pageFailure } from "../../api/rpc";
import { Disclosure } from "../../kit/Disclosure";
import { Loaded } from "../../kit/Loaded";
import { oneStop } from "../../kit/listStops";
import { Panel } from "../../kit/Page";
import { ScrollArea } from "../../kit/Table";

// Something that others made and that comes with the program.
export type License = {
    kind: "font" | "library" | "tool";
    name: string;
    version: string;
    license: string;
    text: string;
};

// Written by the build, and too long to be part of the page.
const file = "/licencias.js";

async function readLicenses(): Promise<License[]> {
    try {
        return (await import(/* @vite-ignore */ file)).default;
    } catch {
        throw pageFailure(
            "No se han podido leer las licencias.",
            "Vuelve a instalar Vellamor: falta un archivo.",
        );
    }
}

function Entry({ name, version, license, text }: License) {
    return (
        <li>
            <Disclosure
                summary={
                    <>
                        <strong>{name}</strong>{" "}
                        <span className="muted">{[version, license].filter(Boolean).join(" · ")}</span>
                    </>
                }
            >
                <ScrollArea label={`Licencia de ${name}`} maxHeight="24rem">
                    <pre>{text}</pre>
                </ScrollArea>
            </Disclosure>
        </li>
    );
}

const groups = [
    { kind: "font", title: "Tipografías" },
    { kind: "tool", title: "Herramientas" },
    { kind: "library", title: "Bibliotecas" },
];

export function Licenses() {
    const licenses = useQuery({
        queryKey: [file],
        queryFn: readLicenses,
        staleTime: Number.POSITIVE_INFINITY,
    });
    return (
        <Loaded from={licenses} label="Cargando licencias…">
            {(all) =>
                groups.map(({ kind, title }) => (
                    <Panel key={kind} title={title} flush>
                        <ul ref={oneStop} className="ajustes-licenses">
                            {all
                                .filter((license) => license.kind === kind)
                                .map((license) => (
                                    <Entry key={`${license.name} ${license.version}`} {...license} />
                                ))}
                        </ul>
                    </Panel>
                ))
            }
        </Loaded>
    );
}
