export function SingerRotation() {
  return <h2>Singer Rotation</h2>;
}
