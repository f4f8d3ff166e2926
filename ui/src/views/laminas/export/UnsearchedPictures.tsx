import { mediaUrl } from "../../../api/connection";
import type { DeckPlace } from "../../../features/slides/contents";
import { Button } from "../../../kit/Button";
import { Checkbox } from "../../../kit/Toggle";
import type { PreflightItem } from "./preflight";

type Props = {
    items: PreflightItem[];
    lookedAt: string[];
    onLookedAt: (paths: string[]) => void;
    onGo: (place: DeckPlace) => void;
};

// Whoever exports looks at each of them: a single answer for all would be given without looking.
export function UnsearchedPictures({ items, lookedAt, onLookedAt, onGo }: Props) {
    const pictures = items.flatMap((item) => (item.picture ? [{ ...item, picture: item.picture }] : []));
    if (pictures.length === 0) return null;
    return (
        <section className="vm-stack" aria-labelledby="imagenes-titulo">
            <h3 id="imagenes-titulo">Imágenes que tienes que mirar tú</h3>
            <ul className="unsearched">
                {pictures.map((item) => (
                    <li key={item.picture}>
                        <img src={mediaUrl(item.picture)} alt="" />
                        <div>
                            <p>
                                {item.slide ? `Lámina ${item.slide.position + 1}. ` : "Logotipo. "}
                                {item.message} <span className="muted">{item.hint}</span>
                            </p>
                            <Checkbox
                                label="La he mirado: no enseña datos de ningún paciente"
                                checked={lookedAt.includes(item.picture)}
                                onCheckedChange={(isSeen) =>
                                    onLookedAt(
                                        isSeen
                                            ? [...lookedAt, item.picture]
                                            : lookedAt.filter((path) => path !== item.picture),
                                    )
                                }
                            />
                        </div>
                        {item.slide && (
                            <Button size="sm" onClick={() => onGo(item)}>
                                Ir
                            </Button>
                        )}
                    </li>
                ))}
            </ul>
        </section>
    );
}
