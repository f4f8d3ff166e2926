import { Notice } from "../../kit/Notice";
import { ShowFile } from "./ShowFile";

type Props = {
    // "Archivo guardado".
    title: string;
    paths: string[];
    // Whether what was saved is still what it was made of.
    isCurrent: boolean;
};

// What was saved stays in sight, and says so once its text is another.
export function SavedFile({ title, paths, isCurrent }: Props) {
    return (
        <Notice
            tone={isCurrent ? "ok" : "info"}
            title={isCurrent ? title : "Guardado antes de los últimos cambios"}
            body={
                <ul>
                    {paths.map((path) => (
                        <li key={path} className="mono">
                            {path}
                        </li>
                    ))}
                </ul>
            }
            recovery={isCurrent ? undefined : "Vuelve a exportar si quieres lo que hay ahora."}
            action={<ShowFile path={paths[0]} />}
        />
    );
}
