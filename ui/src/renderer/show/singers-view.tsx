export function SingersView() {
  return <h2>Singers</h2>;
}
