import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { ListFlip } from '../src/motion/list/list_flip';
import '../src/widgets/theme.css';

/* The page of list_motion.bench.ts, which calls `shuffle`. */

const keys = Array.from({ length: 60 }, (_, n) => `row${n}`);
const rowStyle = { height: 56, padding: '8px 16px', borderBottom: '1px solid var(--divider)' };

function Rows() {
  const [order, setOrder] = useState(keys);
  // Each time the row far down comes to the top, as a chat with a new message does.
  const shuffle = () =>
    flushSync(() => setOrder(([...rows]) => [rows.splice(9, 1)[0] ?? '', ...rows]));
  Object.assign(window, { shuffle });
  return (
    <ListFlip order={order}>
      {order.map((key) => (
        <div key={key} data-row={key} style={rowStyle}>
          <strong>{key}</strong>
          <p>这一版可以发了，晚点我再看一遍</p>
        </div>
      ))}
    </ListFlip>
  );
}

createRoot(document.body.appendChild(document.createElement('main'))).render(<Rows />);
