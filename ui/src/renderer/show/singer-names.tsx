import type { SingersOfTurn } from './describe-request.ts';

/** Each name in its own direction: a duet in two scripts keeps its order, also over several lines. */
export function SingerNames({ singer, partner }: SingersOfTurn) {
  return (
    <>
      <bdi>{singer}</bdi>
      {partner !== null && (
        <>
          {' & '}
          <bdi>{partner}</bdi>
        </>
      )}
    </>
  );
}
