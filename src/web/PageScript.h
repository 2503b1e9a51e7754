#pragma once

// Runs beside a page's own scripts, in a world of its own, and tells the player what it needs to know: how
// large the page is, where it stands, which parts of it scroll by themselves, and what there is to read.
inline constexpr char PageWorld[] = "player";
inline constexpr char PageScript[] = R"js(
const tell = (name, value) => webkit.messageHandlers.player.postMessage(name + JSON.stringify(value));
const areas = new Map, numbers = new WeakMap;
let order = 0, count = 0, lastPlace, lastContent, waiting, cost = 0;

function tellPlace() {
    const root = document.scrollingElement;
    const place = [order, scrollX, scrollY, root?.scrollWidth, root?.scrollHeight];
    if (root && String(place) != lastPlace)
        tell('place ', place), lastPlace = String(place);
}

// What scrolls: the element, or the page in a frame; else nothing.
function scrollerOf(element) {
    const isWider = element.scrollWidth > element.clientWidth + 1;
    if (!isWider && element.scrollHeight <= element.clientHeight + 1)
        return element.localName == 'iframe' && element.contentDocument?.scrollingElement;
    const style = getComputedStyle(element);
    return /auto|scroll/.test(isWider ? style.overflowX + style.overflowY : style.overflowY) && element;
}
// For those who hear the page: what can be touched, and what that is called.
function linksOf(page) {
    const links = [];
    for (const element of page.querySelectorAll('a[href], button, input, select, textarea, [onclick]')) {
        const box = element.getBoundingClientRect();
        const name = element.ariaLabel || element.labels?.[0]?.innerText || element.placeholder ||
                     (/submit|button/.test(element.type) && element.value) || element.innerText ||
                     element.querySelector('[alt]')?.alt || element.title;
        if (name && box.width && box.height && links.length < 200)
            links.push([name.slice(0, 200), box.x + scrollX, box.y + scrollY, box.width, box.height]);
    }
    return links;
}
function tellContent() {
    const began = performance.now(), found = [];
    waiting = 0;
    areas.clear();
    for (const element of document.body?.querySelectorAll('*') ?? []) {
        const scroller = found.length < 50 && element != document.scrollingElement && scrollerOf(element);
        if (!scroller)
            continue;
        if (!numbers.has(scroller))
            numbers.set(scroller, ++count);
        areas.set(numbers.get(scroller), scroller);
        const box = element.getBoundingClientRect();
        found.push([numbers.get(scroller), box.x + element.clientLeft + scrollX, box.y + element.clientTop + scrollY,
                    element.clientWidth, element.clientHeight,
                    scroller.scrollLeft, scroller.scrollTop, scroller.scrollWidth, scroller.scrollHeight]);
    }
    const content = {areas: found, title: document.title, links: linksOf(document),
                     text: document.body?.innerText.slice(0, 20000) ?? ''};
    if (JSON.stringify(content) != lastContent)
        tell('content ', content), lastContent = JSON.stringify(content);
    tellPlace();
    cost = performance.now() - began;
}
// A large page is looked through less often.
const lookLater = () => waiting ||= setTimeout(tellContent, Math.max(50, 20 * cost));

function scrollPage(number, left, top) {
    order = number;
    scrollTo({left, top, behavior: 'instant'});
}
function scrollArea(number, left, top) {
    areas.get(number)?.scrollTo({left, top, behavior: 'instant'});
}

for (const event of ['scroll', 'load', 'input', 'transitionend'])
    addEventListener(event, lookLater, {capture: true, passive: true});
addEventListener('scroll', tellPlace, {passive: true});
addEventListener('resize', lookLater);
addEventListener('DOMContentLoaded', () => {
    tellContent();
    new MutationObserver(lookLater)
        .observe(document, {subtree: true, childList: true, attributes: true, characterData: true});
});
)js";

// The player shows how far something has been scrolled.
inline constexpr char PageStyle[] = "::-webkit-scrollbar { display: none }";
