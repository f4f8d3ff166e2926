type Props = { shown: number; all: number };

// Below a list that shows only the first of its entries.
export function CutNote({ shown, all }: Props) {
    return (
        all > shown && (
            <p className="muted">
                Se muestran {shown} de {all}. Escribe en el filtro para encontrar el resto.
            </p>
        )
    );
}
