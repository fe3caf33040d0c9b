/** One connection to the live endpoint, open or about to open. */
export interface WsSocket {
  add(text: string): void;
  close(): void;
}

export interface WsSocketEvents {
  onOpen(): void;
  onFrame(frame: unknown): void;
  /** The connection is gone, or never came about. */
  onClosed(): void;
}

export type WsSocketOpener = (url: string, events: WsSocketEvents) => WsSocket;

const openTimeout = 10_000;

/** Opens the platform's socket and gives up on it after 10 s. */
export const openWsSocket: WsSocketOpener = (url, events) => {
  const socket = new WebSocket(url);
  const timer = setTimeout(() => {
    console.debug('[ws] ws 建连超时');
    socket.close();
  }, openTimeout);
  socket.addEventListener('open', () => {
    clearTimeout(timer);
    events.onOpen();
  });
  socket.addEventListener('message', ({ data }) => events.onFrame(data));
  socket.addEventListener('close', () => {
    clearTimeout(timer);
    events.onClosed();
  });
  return {
    add: (text) => socket.send(text),
    close: () => socket.close(),
  };
};
