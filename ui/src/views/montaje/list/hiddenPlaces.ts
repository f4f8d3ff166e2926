import type { Keyframe, MaskProposal, NormRect, TimeRange } from "../../../api/contracts";

// What somebody hides at once: a list of patients has hundreds of names and numbers, and nobody looks at hundreds of
// masks.

type Place = {
    proposal: MaskProposal;
    range: TimeRange;
    rect: NormRect;
    findings: string[];
    // What the findings themselves need of the picture and of its time.
    least: number;
};

// More than letters that stand still go unread.
const LONGEST_UNREAD = 15_000_000_000;
// How much more may be hidden for two masks to become one: than they hide, and than the findings need. In a list of
// patients, what was not read between them is a patient's too.
const MOST_MORE = 1.5;
const MOST_OF_ALL = 3;

const areaOf = ({ w, h }: NormRect) => w * h;
const sizeOf = ({ range, rect }: Pick<Place, "range" | "rect">) =>
    areaOf(rect) * (range.end_ns - range.start_ns);

// From each key to the next a finding stays within one rectangle.
function placesOf(proposal: MaskProposal): Place[] {
    const { x, y, w, h, range: whole, finding_id } = proposal;
    return x.flatMap(({ at_ns: at, value }, index) => {
        const range = {
            start_ns: index === 0 ? whole.start_ns : at,
            end_ns: x[index + 1]?.at_ns ?? whole.end_ns,
        };
        const rect = { x: value, y: y[index].value, w: w[index].value, h: h[index].value };
        if (range.start_ns >= range.end_ns) return [];
        return [{ proposal, range, rect, findings: [finding_id], least: sizeOf({ range, rect }) }];
    });
}

function united(one: Place, other: Place): Place {
    const x = Math.min(one.rect.x, other.rect.x);
    const y = Math.min(one.rect.y, other.rect.y);
    return {
        proposal: one.proposal,
        range: {
            start_ns: Math.min(one.range.start_ns, other.range.start_ns),
            end_ns: Math.max(one.range.end_ns, other.range.end_ns),
        },
        rect: {
            x,
            y,
            w: Math.max(one.rect.x + one.rect.w, other.rect.x + other.rect.w) - x,
            h: Math.max(one.rect.y + one.rect.h, other.rect.y + other.rect.h) - y,
        },
        findings: [...new Set([...one.findings, ...other.findings])],
        least: one.least + other.least,
    };
}

// Letters that stand still are read in one picture and not in the next.
function isSamePlace(one: Place, other: Place, both: Place) {
    const gap =
        Math.max(one.range.start_ns, other.range.start_ns) - Math.min(one.range.end_ns, other.range.end_ns);
    const smaller = Math.min(areaOf(one.rect), areaOf(other.rect));
    return gap <= LONGEST_UNREAD && areaOf(both.rect) <= MOST_MORE * smaller;
}

const isTogether = (one: Place, other: Place, both: Place) =>
    one.proposal.track_id === other.proposal.track_id &&
    (isSamePlace(one, other, both) ||
        (sizeOf(both) <= MOST_MORE * (sizeOf(one) + sizeOf(other)) &&
            sizeOf(both) <= MOST_OF_ALL * both.least));

// One proposal for all that stands together, without hiding much that is nobody's. Each stays where it is.
export function joinedProposals(proposals: MaskProposal[]) {
    const places: Place[] = [];
    const inOrder = proposals
        .flatMap(placesOf)
        .sort((one, other) => one.range.start_ns - other.range.start_ns || one.rect.y - other.rect.y);
    for (let place of inOrder) {
        for (let index = 0; index < places.length; index++) {
            const both = united(place, places[index]);
            if (!isTogether(place, places[index], both)) continue;
            // It has grown, so that what was too far away may belong to it now.
            place = both;
            places.splice(index, 1);
            index = -1;
        }
        places.push(place);
    }
    return places.map(({ proposal, range, rect, findings }) => {
        const still = (value: number): Keyframe[] => [{ at_ns: range.start_ns, value, easing: "HOLD" }];
        const { x, y, w, h } = rect;
        return {
            findings,
            proposal: { ...proposal, range, x: still(x), y: still(y), w: still(w), h: still(h) },
        };
    });
}
