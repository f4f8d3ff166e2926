import { Button } from "../kit/Button";
import { useKept } from "./useKept";

export const moreOf = (rest: number) =>
    `Mostrar más (${rest === 1 ? "queda 1" : `quedan ${rest.toLocaleString("es-ES")}`})`;

// The first of many entries that are drawn whole, and a button for as many again.
export function useFirst<Item>(name: string, items: Item[], most: number) {
    const [room, setRoom] = useKept(`entradas de ${name}`, most);
    const rest = items.length - room;
    return {
        shown: items.slice(0, room),
        more: rest > 0 && <Button onClick={() => setRoom((last) => 2 * last)}>{moreOf(rest)}</Button>,
    };
}
