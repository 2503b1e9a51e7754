#pragma once

// Runs beside the scripts of a page and of its frames, in a world of its own, and tells the player what it
// needs to know: what there is to read and to touch, and whether anything has moved. Where a page writes
// itself or a frame anew, the engine drops all listeners and starts the script once more.
inline constexpr char PageWorld[] = "player";
inline constexpr char PageScript[] = R"js((secret => {
const tell = (name, text) => webkit.messageHandlers.player.postMessage(name + ' ' + text);
// A part of the page that is named "body", say, hides the document's own.
const own = (object, type) => new Proxy({}, {get: (_, name) => {
    const value = Reflect.get(type.prototype, name, object);
    return typeof value == 'function' ? value.bind(object) : value;
}});
const page = own(document, Document);
let isHeard, isThere, links = [], lastPlace, lastContent, waiting, cost = 0;

// Where the page stands. Its frames tell nothing of that.
function tellPlace() {
    const place = JSON.stringify([scrollX, scrollY]);
    if (place != lastPlace)
        tell('place', place), lastPlace = place;
}

// For those who hear the page: what can be touched, and what that is called.
const nameOf = element =>
    element.ariaLabel || element.labels?.[0]?.innerText || element.placeholder ||
    (/submit|button/.test(element.type) && element.value) || element.innerText ||
    element.querySelector('[alt]')?.alt || element.title;
// Where to tap it. What goes on in the next line has nothing in its middle.
const boxOf = element => [...element.getClientRects()].find(box => box.width && box.height);
function findLinks() {
    const found = [];
    links = [];
    for (const element of page.querySelectorAll('a[href], button, input, select, textarea, [onclick]')) {
        if (links.length == 200)
            break;
        const box = boxOf(element), name = box && nameOf(element);
        if (name)
            links.push(element),
                found.push([name.slice(0, 200), box.x + scrollX, box.y + scrollY, box.width, box.height]);
    }
    return found;
}
// And what is written besides, line by line. Of a long text that is its beginning: the engine takes ever longer
// to tell where a line lies. A short one is read whole, however busy the machine is.
function findLines() {
    const latest = performance.now() + 300;
    const isEnough = () => found.length >= 1000 || (found.length >= 10 && performance.now() > latest);
    const found = [], range = page.createRange(), texts = page.createTreeWalker(document, NodeFilter.SHOW_TEXT);
    while (texts.nextNode() && !isEnough()) {
        const text = texts.currentNode, parent = text.parentElement;
        if (!text.data.trim() || Element.prototype.closest.call(parent, 'a[href], button, select, textarea'))
            continue;
        const boxesOf = (start, end) => { // one for each line, and empty ones where lines meet
            range.setStart(text, start);
            range.setEnd(text, end);
            return [...range.getClientRects()].filter(box => box.width);
        };
        for (let start = 0, end; start < text.length && !isEnough(); start = end) {
            const reaches = step => end + step <= text.length && boxesOf(start, end + step).length < 2;
            let step = 1;
            for (end = start + 1; reaches(step); step *= 2)
                end += step;
            for (; step >= 1; step /= 2)
                end += reaches(step) ? step : 0;
            const [box] = boxesOf(start, end), last = found.at(-1), words = text.data.slice(start, end);
            if (!box?.height || getComputedStyle(parent).visibility != 'visible')
                continue;
            const x = box.x + scrollX, y = box.y + scrollY;
            if (last && Math.abs(last[1] + last[3] - x) < 1 && last[2] < y + box.height && y < last[2] + last[4])
                last[0] += words, last[3] += box.width; // a word in bold
            else
                found.push([words, x, y, box.width, box.height]);
        }
    }
    return found;
}
function tellContent() {
    const began = performance.now();
    waiting = 0;
    const content = JSON.stringify({title: page.title.slice(0, 200), links: findLinks(), lines: findLines(),
                                    text: page.body?.innerText.slice(0, 20000) ?? ''});
    if (content != lastContent)
        tell('content', content), lastContent = content;
    tellPlace();
    cost = performance.now() - began;
}
// A large page is looked through less often.
const lookLater = () => waiting ||= setTimeout(tellContent, Math.max(50, 20 * cost));

function placeOf(link) {
    links[link]?.scrollIntoView({block: 'center', inline: 'center', behavior: 'instant'});
    const box = links[link] && boxOf(links[link]);
    return box && [box.x + box.width / 2, box.y + box.height / 2];
}

// What lies there, in custom elements too.
function partAt(x, y) {
    let part = page.elementFromPoint(x, y), inner;
    while ((inner = part?.shadowRoot?.elementFromPoint(x, y)) && inner != part)
        part = inner;
    return part;
}
// What can scroll it, from the inside to the whole page, which its root or else its body says how to scroll.
const scrollerOfPage = () => page.scrollingElement ?? page.documentElement;
const rulerOfPage = () =>
    (getComputedStyle(page.documentElement).overflow == 'visible' && page.body) || page.documentElement;
function scrollersOf(part) {
    const scrollers = isFrame(part) ? [part] : [], ofPage = [page.documentElement, rulerOfPage()];
    for (; part; part = part.assignedSlot ?? part.parentElement ?? part.getRootNode().host)
        if (/auto|scroll/.test(getComputedStyle(part).overflow) && !ofPage.includes(part))
            scrollers.push(part);
    return [...scrollers, scrollerOfPage()];
}

// What happens in a frame is its own script's to know, which first says that it is there. On a busy page its
// answers take their time. The secret keeps pages from asking, too, what the sites in their frames show.
const isFrame = part => /^i?frame$/.test(part?.localName);
// Where what is in a part begins, and how large the page shows a pixel of it.
const insideOf = part => {
    const box = part.getBoundingClientRect(), {paddingLeft, paddingTop} = getComputedStyle(part);
    const scale = box.width / part.offsetWidth || 1;
    return [box.x + scale * (part.clientLeft + parseFloat(paddingLeft)),
            box.y + scale * (part.clientTop + parseFloat(paddingTop)), scale];
};
const turn = milliseconds => new Promise(next => setTimeout(next, milliseconds));
const questions = new Map(), scripted = new WeakSet();
let lastQuestion = 0;
const askFrame = ({contentWindow: frame}, call, ...words) => new Promise(async answer => {
    if (!scripted.has(frame))
        return answer();
    const number = ++lastQuestion;
    questions.set(number, answer);
    frame.postMessage({[secret]: {number, call, words}}, '*');
    for (let turns = 0; turns < 50 && questions.has(number); ++turns)
        await turn(20);
    if (questions.delete(number)) // it may have gone on to a page without one
        scripted.delete(frame), answer();
});
addEventListener('message', async event => {
    const said = event.data?.[secret];
    if (!said)
        return;
    event.stopImmediatePropagation();
    const {number, call, words, answer} = said;
    if (!number)
        scripted.add(event.source);
    else if (!call)
        questions.get(number)?.(answer), questions.delete(number);
    else if (event.source == parent)
        parent.postMessage({[secret]: {number, answer: await {reach, hold, placeOfHeld, letGo}[call](...words)}}, '*');
}, true);
if (self != top)
    parent.postMessage({[secret]: {}}, '*');

// Tells whether a finger may move "back" or "on" to the side what it touches there.
async function reach(x, y) {
    const part = partAt(x, y), sides = [];
    for (const scroller of scrollersOf(part)) {
        const isPage = scroller == scrollerOfPage(), text = getComputedStyle((isPage && page.body) || scroller);
        const room = scroller.scrollWidth - scroller.clientWidth;
        const gone = scroller.scrollLeft + (text.direction == 'rtl' || text.writingMode.endsWith('-rl') ? room : 0);
        if (!/hidden|clip/.test(getComputedStyle(isPage ? rulerOfPage() : scroller).overflowX))
            sides.push(gone >= 1 && 'back', room - gone > 1 && 'on');
    }
    if (isFrame(part)) {
        const [left, top, scale] = insideOf(part);
        sides.push(await askFrame(part, 'reach', (x - left) / scale, (y - top) / scale));
    }
    return sides.filter(Boolean).join(' ');
}

// What the hand has taken hold of is what it scrolls, wherever both have got to meanwhile. The engine scrolls
// what lies at a place: that is where it still lies, or else something that scrolls with it.
let held, isHeld = false;
function hold(x, y) {
    isHeld = true;
    const part = partAt(x, y), [left, top, scale] = part ? insideOf(part) : [];
    if (isFrame(held?.part) && held.part != part)
        askFrame(held.part, 'letGo');
    held = part && {part, x: (x - left) / scale, y: (y - top) / scale, scrollers: scrollersOf(part).reverse(),
                    last: [x, y]};
    if (isFrame(part))
        held.isHeldInside = askFrame(part, 'hold', held.x, held.y);
    for (const [scroller, state] of loose)
        go(scroller, state.from = whereIs(scroller), 'instant'); // it may be on its way to a rest
    return true;
}
async function placeOfHeld(x, y, ...view) {
    if (!view.length) // else that is over
        await turn(); // the page may still have to take the last way that the hand has gone
    if (!held?.scrollers.at(-1).isConnected)
        hold(...held?.last ?? [x, y]); // there is something else in its place
    if (!held)
        return;
    const {scroller, left, top, right, bottom} = whatIsSeenOfHeld(...view);
    const places = [held.last];
    if (held.part.isConnected) {
        const [x, y, scale] = insideOf(held.part), {part, isHeldInside} = held;
        const sight = [left - x, top - y, right - x, bottom - y].map(length => length / scale);
        const inside = scroller == part && await isHeldInside &&
            await askFrame(part, 'placeOfHeld', held.x, held.y, ...sight);
        const [across, down] = inside || [held.x, held.y];
        places[0] = [x + scale * across, y + scale * down];
    }
    for (const across of [0, 1, 0.5])
        for (const down of [0, 0.25, 0.5, 0.75, 1])
            places.push([left + across * (right - left), top + down * (bottom - top)]);
    const within = (value, low, high) => Math.min(Math.max(value, low + 1), high - 1);
    const seen = places.map(([x, y]) => [within(x, left, right), within(y, top, bottom)]);
    return held.last = seen.find(place => scrollersOf(partAt(...place))[0] == scroller) ?? seen[0];
}
// The innermost scroller that is in sight, and what is seen of it. Of a frame, the page around it may hide a part.
function whatIsSeenOfHeld(left = 0, top = 0, right = innerWidth, bottom = innerHeight) {
    let seen = {left, top, right, bottom};
    for (const scroller of held.scrollers) {
        const isPage = scroller == scrollerOfPage();
        const box = isPage ? new DOMRect(0, 0, innerWidth, innerHeight) : scroller.getBoundingClientRect();
        const inner = {scroller, left: Math.max(seen.left, box.left), top: Math.max(seen.top, box.top),
                       right: Math.min(seen.right, box.right), bottom: Math.min(seen.bottom, box.bottom)};
        if (!isPage && (inner.right - inner.left < 4 || inner.bottom - inner.top < 4))
            break;
        seen = inner;
    }
    return seen;
}

// Some parts of pages rest only at certain places. The engine would go on to the next one with each point that
// the hand moves. So it isn't told of them before that is over, and they have gone on to where they were going.
const loose = new Map();
let restoring;
const whereIs = scroller => [scroller.scrollLeft, scroller.scrollTop];
const go = (scroller, [left, top], behavior) => scroller.scrollTo({left, top, behavior});
const ignoreRests = scroller => scroller.style.setProperty('scroll-snap-type', 'none', 'important');
function loosen(scroller) {
    clearTimeout(restoring);
    if (!loose.has(scroller) && getComputedStyle(scroller).scrollSnapType != 'none')
        loose.set(scroller, {own: scroller.style.scrollSnapType, from: whereIs(scroller)}), ignoreRests(scroller);
    whereIs(scroller); // now the engine knows
}
addEventListener('wheel', event => {
    if (!event.isTrusted)
        return;
    scrollersOf(event.composedPath()[0]).forEach(loosen);
    if (!isHeld) // a busy page hears of the last way only now
        restoring = setTimeout(letGo, 100);
}, {capture: true, passive: true});
function letGo() {
    isHeld = false;
    if (isFrame(held?.part))
        askFrame(held.part, 'letGo');
    for (const [scroller, state] of loose)
        goOnToRest(scroller, state);
    clearTimeout(restoring);
    restoring = setTimeout(() => {
        for (const [scroller, {own}] of loose)
            scroller.style.scrollSnapType = own;
        loose.clear();
    }, 500);
}
// Only the engine knows where that is. It jumps to the nearest place as soon as it may, and on from there if that
// lies behind. Nobody sees that: then it goes there from where it was.
function goOnToRest(scroller, {own, from}) {
    const here = whereIs(scroller), ways = here.map((place, axis) => Math.sign(place - from[axis]));
    scroller.style.scrollSnapType = own;
    const [left, top] = whereIs(scroller).map((place, axis) => (place - here[axis]) * ways[axis] < 0 ? ways[axis] : 0);
    scroller.scrollBy({left, top, behavior: 'instant'});
    const rest = whereIs(scroller);
    // What is longer than its window rests anywhere within: the hand comes to its nearer end.
    for (const axis of [0, 1]) {
        const mayRestAt = place => {
            go(scroller, rest.with(axis, place), 'instant');
            return Math.abs(whereIs(scroller)[axis] - place) < 1;
        };
        let beyond = here[axis];
        const way = Math.sign(beyond - rest[axis]);
        if (way && mayRestAt(rest[axis] + 2 * way))
            while (Math.abs(beyond - rest[axis]) > 1) {
                const middle = (rest[axis] + beyond) / 2;
                if (mayRestAt(middle))
                    rest[axis] = middle;
                else
                    beyond = middle;
            }
    }
    ignoreRests(scroller);
    go(scroller, here, 'instant');
    go(scroller, rest, 'smooth');
}

// A form that isn't filled in stays.
addEventListener('submit', event => {
    const form = own(event.target, HTMLFormElement), complaints = [], note = complaint => complaints.push(complaint);
    if (form.noValidate || event.submitter?.formNoValidate)
        return;
    addEventListener('invalid', note, true);
    const isComplete = form.checkValidity();
    removeEventListener('invalid', note, true);
    if (isComplete)
        return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const field = complaints.find(complaint => !complaint.defaultPrevented)?.target; // else the page has said it
    field?.focus();
    if (field)
        tell('incomplete', field.validationMessage);
}, true);

addEventListener('scroll', () => tell('moved', ''), {capture: true, passive: true});

// Which document the user has touched.
for (const event of ['pointerup', 'keydown'])
    addEventListener(event, ({isTrusted}) => isTrusted && tell('heard', origin), true);
// Who is a guest in it, and who passes for its host: what a guest has brought along from there, and what is locked
// into a sandbox, for that names the site it has come from.
const around = [...location.ancestorOrigins], isLocked = origin == 'null';
const nearest = around.findIndex(other => isLocked || other != origin);
if (nearest >= 0)
    tell('guest', isLocked ? (location.pathname == 'srcdoc' ? around[0] : location.origin)
                  : around.includes(origin, nearest) ? origin : '');

// Where the text of the frame stands that the user works in, by a point in the picture and in that text.
let pressed;
const tellFrame = () =>
    tell('frame', [pressed.screenX, pressed.screenY, pressed.clientX + scrollX, pressed.clientY + scrollY]);
addEventListener('mousedown', event => { pressed = event; tellFrame(); }, true);
addEventListener('scroll', () => pressed && page.hasFocus() && tellFrame(), {passive: true});
// From now on somebody hears the page. Before that nobody pays for it.
function hear() {
    if (!isHeard && isThere)
        follow();
    isHeard = true;
}
function follow() {
    tellContent();
    for (const event of ['scroll', 'load', 'input', 'transitionend'])
        addEventListener(event, lookLater, {capture: true, passive: true});
    addEventListener('scroll', tellPlace, {passive: true});
    addEventListener('resize', lookLater);
    new MutationObserver(lookLater)
        .observe(page.documentElement, {subtree: true, childList: true, attributes: true, characterData: true});
}
if (self == top && !opener)
    addEventListener('DOMContentLoaded', () => {
        isThere = true;
        if (isHeard)
            follow();
        tell('ready', '');
    });

Object.assign(self, {tell, hear, reach, hold, placeOfHeld, letGo, placeOf}); // for the player
}))js";
