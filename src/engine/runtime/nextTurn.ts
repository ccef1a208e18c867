// Lets the messages in that wait for this thread.

/** Uses a message where one might expect a timer: browsers hold back timers in a row by 4 ms, longer than a page takes to search. */
export function nextTurn(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
