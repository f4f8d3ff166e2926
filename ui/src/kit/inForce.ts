// A choice that is kept from earlier may be gone by now: what is no longer offered isn't in force. As long as nobody knows
// what is offered, it stays.
export const inForce = (value: string, offered: { value: string }[] | undefined) =>
    offered && !offered.some((option) => option.value === value) ? "" : value;
