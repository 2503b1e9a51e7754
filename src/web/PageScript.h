/*
 * Holds two scripts that PageView puts into each document and frame at its start: one in a
 * separate world with the player's message handler, one in the page's own world. The first sends
 * messages of a name, a space and a text. Reading begins only when hear has been called and the
 * top document is ready, in whichever order the two come; from then on changes lead to another
 * look, and only content that differs is sent. Fingers are followed from touch to end in the
 * shared object finger, from which the wheel and click listeners tell what to let through.
 */
#pragma once

// Runs beside the scripts of a page and of its frames, in a world of its own, and tells the player what it
// needs to know: what there is to read and to touch, and whether anything has moved. Where a page writes
// itself or a frame anew, the engine drops all listeners and starts the script once more.
inline constexpr char PageWorld[] = "player";
// Many changes share one timer, which waits 20 times as long as the last look took, but at least
// 50 ms: after 10 ms of work that is 200 ms. findLines finds a line's end by doubling steps, then
// halving them: for a line of 10 letters within a longer text, end goes 1, 2, 4, 8, fails at 16
// and 12, reaches 10 and fails at 11. placeOf takes an index into links, which each look fills
// anew, so it fits the latest list alone. It scrolls before it measures, since its result is a
// point in the window, while the lists count from the document's start.
inline constexpr char PageScript[] = R"js((() => {
const tell = (name, text) => webkit.messageHandlers.player.postMessage(name + ' ' + text);
const around = [...location.ancestorOrigins]; // there may be a guest who has brought the site's own page along
const isDoubled = around.at(-1) == origin && around.some(other => other != origin);
if (isDoubled)
    tell('doubled', '');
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
    for (const element of document.querySelectorAll('a[href], button, input, select, textarea, [onclick]')) {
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
    const found = [], range = document.createRange(), texts = document.createTreeWalker(document, NodeFilter.SHOW_TEXT);
    while (texts.nextNode() && !isEnough()) {
        const text = texts.currentNode, parent = text.parentElement;
        if (!text.data.trim() || parent.closest('a[href], button, select, textarea'))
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
    const title = document.querySelector('head > title')?.text.trim() ?? ''; // an image may be named "title"
    const content = JSON.stringify({title: title.slice(0, 200), links: findLinks(), lines: findLines(),
                                    text: document.documentElement.innerText.slice(0, 20000)});
    if (content != lastContent)
        tell('content', content), lastContent = content;
    tellPlace();
    cost = performance.now() - began;
}
// A large page is looked through less often.
const lookLater = () => waiting ||= setTimeout(tellContent, Math.max(50, 20 * cost));

// Who goes there by ear doesn't hear where in a field's text the click lands: one writes it anew, or goes on after
// several lines.
function placeOf(link) {
    links[link]?.addEventListener('click', ({target}) =>
        target.matches('textarea') ? target.setSelectionRange(1e9, 1e9) : target.select?.(), {once: true});
    links[link]?.scrollIntoView({block: 'center', inline: 'center', behavior: 'instant'});
    const box = links[link] && boxOf(links[link]);
    return box && [box.x + box.width / 2, box.y + box.height / 2];
}

// The engine scrolls for a finger, but throws slides the wrong way and stops frames at once: those go on from here.
let finger = {path: []}, lastScroll = 0;
const hasScrolled = ({part, scrollLeft, scrollTop}) => part.scrollLeft != scrollLeft || part.scrollTop != scrollTop;
// Scripts can make up fingers, too, and those of a frame would stop the whole page's.
const follows = (event, listener) =>
    addEventListener(event, event => event.isTrusted && listener(event), {capture: true, passive: true});
follows('scroll', ({target, timeStamp}) => {
    if (finger.path.includes(target))
        lastScroll = timeStamp;
});
follows('touchstart', event => {
    if (finger.move && event.timeStamp - lastScroll < 200)
        tell('spare', 'taps'); // it only stops a glide
    const path = event.composedPath(), parts = path.filter(part => part instanceof Element).map(part => {
        const {scrollSnapType, overflow, touchAction} = getComputedStyle(part), {scrollLeft, scrollTop} = part;
        const scrolls = /auto|scroll/.test(overflow) || part == document.scrollingElement;
        return {part, scrollLeft, scrollTop, scrolls, touchAction,
                isOurs: scrolls && (scrollSnapType != 'none' || self != top),
                isWide: part.scrollWidth > part.clientWidth, isTall: part.scrollHeight > part.clientHeight};
    });
    // Whether the page keeps it for itself, as a map does. What scrolls within what keeps fingers still does.
    const inner = parts.find(({scrolls, touchAction}) => scrolls || touchAction == 'none');
    finger = {start: event, path, parts, isTaken: inner?.touchAction == 'none'};
});
follows('touchmove', event => {
    if (!finger.move)
        point('down', finger.start);
    finger.isTaken ||= finger.move?.defaultPrevented;
    if (finger.isTaken)
        tell('spare', 'ways');
    const [last, next] = [finger.move ?? finger.start, event].map(event => event.changedTouches[0]);
    if (last.screenX != next.screenX || last.screenY != next.screenY)
        finger.step = [next.screenX - last.screenX, next.screenY - last.screenY];
    finger.move = event;
    point('move', event);
});
// Where it rests, the engine knows, if it is told to move at all.
const glide = (part, left, top) =>
    part.scrollTo({left: part.scrollLeft + left + 1, top: part.scrollTop + top + 1, behavior: 'smooth'});
follows('touchend', event => {
    finger.end = event;
    if (!finger.move)
        return;
    point('up', event);
    for (const {part} of finger.parts.filter(part => part.isOurs && hasScrolled(part)))
        glide(part, 0, 0);
});
// To the engine a finger that scrolls is a wheel with a notch for each pixel, which turns back at its end, as fast as
// the finger was. Browsers tell pages of no such thing: they would turn slides for it, or zoom a map.
addEventListener('wheel', event => {
    const {deltaX, deltaY, wheelDeltaX, wheelDeltaY, target} = event, {start, move, step, end, parts, isTaken} = finger;
    if (Math.hypot(wheelDeltaX, wheelDeltaY) <= 100 * Math.hypot(deltaX, deltaY))
        return; // a real one
    event.stopImmediatePropagation();
    if (!move || target.contentWindow)
        return; // the finger is in that frame
    // A slow page hears only after the finger's end how it scrolled before.
    const turnsBack = step && deltaX * step[0] + deltaY * step[1] > 0;
    const isThrown = end && turnsBack && parts.some(part =>
        part.isOurs && (hasScrolled(part) || (deltaX && part.isWide) || (deltaY && part.isTall)));
    if (isThrown || isTaken || move.defaultPrevented)
        event.preventDefault();
    if (!isThrown)
        return;
    const [from, to] = [start, end].map(event => event.changedTouches[0]);
    const zoom = Math.hypot(to.screenX - from.screenX, to.screenY - from.screenY) /
                 Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY);
    for (const {part} of parts.filter(hasScrolled))
        glide(part, -0.4 * deltaX / zoom, -0.4 * deltaY / zoom);
}, {capture: true, passive: false});
// Many carousels hear pointers alone. A finger is one until it scrolls something. Newer engines make it themselves, but
// where a page prevents what they would make of it, they neither scroll nor tap.
for (const name of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'])
    addEventListener(name, event => {
        if (event.isTrusted && event.pointerType == 'touch')
            event.stopImmediatePropagation();
    }, true);
function point(what, {changedTouches: [{target, clientX, clientY, screenX, screenY}]}) {
    if (finger.scrolls)
        return;
    finger.scrolls = finger.parts.some(hasScrolled);
    target.dispatchEvent(new PointerEvent('pointer' + (finger.scrolls ? 'cancel' : what), {
        bubbles: true, cancelable: true, composed: true, clientX, clientY, screenX, screenY,
        pointerId: 1, pointerType: 'touch', isPrimary: true, // the mouse's number, since pages may capture it
        button: what == 'move' ? -1 : 0, buttons: what == 'up' ? 0 : 1}));
}
// Who answers a finger himself wants no click for it. The engine makes one all the same, which is as old as the
// touch: one of the mouse is younger.
for (const event of ['mousemove', 'mousedown', 'mouseup', 'click'])
    addEventListener(event, click => {
        if (finger.end?.defaultPrevented && click.timeStamp - finger.end.timeStamp < 20)
            click.preventDefault(), click.stopImmediatePropagation();
    }, true);

// The engine would drag it over the desktop, and keep the desktop's pointer.
addEventListener('dragstart', event => event.preventDefault(), true);

// A form that isn't filled in stays.
addEventListener('submit', event => {
    const form = event.target;
    if (form.noValidate || event.submitter?.formNoValidate || form.checkValidity())
        return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const field = [...form.elements].find(field => field.validationMessage);
    field.focus();
    tell('incomplete', location.origin + ' ' + field.validationMessage);
}, true);

// Which document the user has touched.
for (const event of ['touchend', 'pointerup', 'keydown'])
    follows(event, () => tell('heard', origin));

// Where the text of the frame stands that the user works in, by a point in the picture and in that text.
let pressed;
const tellFrame = () =>
    tell('frame', [pressed.screenX, pressed.screenY, pressed.clientX + scrollX, pressed.clientY + scrollY]);
addEventListener('mousedown', event => { pressed = event; tellFrame(); }, true);
addEventListener('scroll', () => pressed && document.hasFocus() && tellFrame(), {passive: true});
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
        .observe(document, {subtree: true, childList: true, attributes: true, characterData: true});
}
// The engine may bring a page back as it was left. By then the player knows nothing more of it.
addEventListener('pageshow', ({persisted}) => {
    if (persisted && isDoubled)
        tell('doubled', '');
    if (persisted && isHeard)
        lastContent = lastPlace = '', lookLater();
});
if (self == top && !opener)
    addEventListener('DOMContentLoaded', () => {
        isThere = true;
        if (isHeard)
            follow();
        tell('ready', '');
    });

Object.assign(self, {tell, hear, placeOf}); // for the player
})())js";

// Runs in the world of the page itself. Here the engine plays nothing, and takes a page's player for an
// element that it doesn't know: a script that sets it up before it lists its songs would end there.
inline constexpr char SilentPlayer[] = R"js(Object.assign(HTMLUnknownElement.prototype, {
    pause() {},
    load() {},
    canPlayType: () => '',
    play: () => Promise.reject(new DOMException('Nothing plays here.', 'NotSupportedError'))
}))js";
