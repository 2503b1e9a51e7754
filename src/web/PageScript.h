#pragma once

// Runs beside the scripts of a page and of its frames, in a world of its own, and tells the player what it
// needs to know: what there is to read and to touch, and whether anything has moved.
inline constexpr char PageWorld[] = "player";
inline constexpr char PageScript[] = R"js(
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
function findLinks() {
    const found = [];
    links = [];
    for (const element of page.querySelectorAll('a[href], button, input, select, textarea, [onclick]')) {
        if (links.length == 200)
            break;
        const box = element.getBoundingClientRect(), name = box.width && box.height && nameOf(element);
        if (name)
            links.push(element),
                found.push([name.slice(0, 200), box.x + scrollX, box.y + scrollY, box.width, box.height]);
    }
    return found;
}
// And what is written besides, line by line. Of a long text that is its beginning: the engine takes ever longer
// to tell where a line lies.
function findLines() {
    const latest = performance.now() + 300, isEnough = () => found.length >= 1000 || performance.now() > latest;
    const found = [], range = page.createRange(), texts = page.createTreeWalker(document, NodeFilter.SHOW_TEXT);
    while (texts.nextNode() && !isEnough()) {
        const text = texts.currentNode, parent = text.parentElement;
        if (!text.data.trim() || Element.prototype.closest.call(parent, 'a[href], button, select, textarea'))
            continue;
        const isOneLine = (start, end) => {
            range.setStart(text, start);
            range.setEnd(text, end);
            return [...range.getClientRects()].filter(box => box.width).length < 2;
        };
        for (let start = 0, end; start < text.length && !isEnough(); start = end) {
            const reaches = step => end + step <= text.length && isOneLine(start, end + step);
            let step = 1;
            for (end = start + 1; reaches(step); step *= 2)
                end += step;
            for (; step >= 1; step /= 2)
                end += reaches(step) ? step : 0;
            isOneLine(start, end); // the range is that line now
            const box = range.getBoundingClientRect(), last = found.at(-1), words = text.data.slice(start, end);
            const x = box.x + scrollX, y = box.y + scrollY;
            if (!box.width || !box.height || getComputedStyle(parent).visibility != 'visible')
                continue;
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

// Where to tap a link. One that goes on in the next line has nothing in its middle.
function placeOf(link) {
    links[link]?.scrollIntoView({block: 'center', inline: 'center', behavior: 'instant'});
    const box = links[link]?.getClientRects()[0];
    return box && [box.x + box.width / 2, box.y + box.height / 2];
}

// Whether a finger may move there what it touches to the side. Nobody knows that of another site's frame.
function reach(x, y) {
    let element = page.elementFromPoint(x, y);
    while (element?.shadowRoot?.elementFromPoint(x, y) && element != element.shadowRoot.elementFromPoint(x, y))
        element = element.shadowRoot.elementFromPoint(x, y);
    const isWide = part => part.scrollWidth > part.clientWidth + 1;
    if (!element || element.localName == 'iframe' || isWide(page.scrollingElement ?? element))
        return 'yes';
    for (; element; element = element.parentElement ?? element.getRootNode().host)
        if (isWide(element) && /auto|scroll/.test(getComputedStyle(element).overflowX))
            return 'yes';
    return 'no';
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
        .observe(document, {subtree: true, childList: true, attributes: true, characterData: true});
}
if (self == top)
    addEventListener('DOMContentLoaded', () => {
        isThere = true;
        if (isHeard)
            follow();
        tell('ready', '');
    });
)js";
