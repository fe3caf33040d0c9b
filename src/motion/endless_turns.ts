/**
 * Gives the element back, ready for React to render into. React listens there to every kind of event, and as soon as
 * anybody hears of `animationiteration`, the browser wakes the page at each turn of each endless animation: a pulsing
 * dot would keep a phone busy.
 */
export function deafToTurns<T extends Element>(place: T): T {
  const { addEventListener } = place;
  place.addEventListener = (type: string, ...rest: [EventListener, AddEventListenerOptions?]) => {
    if (type !== 'animationiteration') addEventListener.call(place, type, ...rest);
  };
  return place;
}
