/** An angle brought within half a turn either way, radians. */
export const wrapAngle = (angle: number): number => Math.atan2(Math.sin(angle), Math.cos(angle))
