const stops = {
  warm: [
    { offset: 0, color: '#ffb020' },
    { offset: 0.62, color: '#ff5147' },
  ],
  cool: [
    { offset: 0, color: '#00bfa0' },
    { offset: 1, color: '#3b76ff' },
  ],
};

/** A gradient of the brand, from the bottom left of a square to its top right. */
export function BrandGradient({
  id,
  tone,
  center: [x, y],
  radius,
}: {
  id: string;
  tone: keyof typeof stops;
  center: readonly [x: number, y: number];
  /** Half the square's side. */
  radius: number;
}) {
  return (
    <linearGradient
      id={id}
      gradientUnits="userSpaceOnUse"
      x1={x - radius}
      y1={y + radius}
      x2={x + radius}
      y2={y - radius}
    >
      {stops[tone].map(({ offset, color }) => (
        <stop key={offset} offset={offset} stopColor={color} />
      ))}
    </linearGradient>
  );
}
