import type { ComponentProps } from "react";

// A text field that is as high as its text. A copy that nobody sees gives it the height: the program's window knows no
// other way that needs no measuring.
export function GrowingText(props: ComponentProps<"textarea">) {
    return (
        <span className="pub-growing" data-text={`${props.value ?? ""}\n`}>
            <textarea {...props} />
        </span>
    );
}
