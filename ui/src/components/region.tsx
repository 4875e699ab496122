import { Component, type ReactNode } from 'react';

const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 30_000;
/** What was drawn for as long works again. */
const PROVEN_MS = 60_000;

interface RegionProps {
  /** Stands here until the region is drawn anew. */
  readonly fallback: ReactNode;
  readonly onFailure?: () => void;
  readonly children: ReactNode;
}

/**
 * An error while this region is drawn costs the region alone, and for a moment: it is soon drawn anew. What fails each
 * time is tried less and less often, or its reports would fill the night.
 */
export class Region extends Component<RegionProps, { readonly failed: boolean }> {
  static getDerivedStateFromError = () => ({ failed: true });
  override state = { failed: false };
  #pauseMs = FIRST_PAUSE_MS;
  #drawnAt = 0;
  #drawing: ReturnType<typeof setTimeout> | undefined;

  override componentDidCatch() {
    const isNewFailure = this.#drawnAt === 0 || performance.now() - this.#drawnAt > PROVEN_MS;
    this.#pauseMs = isNewFailure ? FIRST_PAUSE_MS : Math.min(2 * this.#pauseMs, LONGEST_PAUSE_MS);
    this.#drawing = setTimeout(() => {
      this.#drawnAt = performance.now();
      this.setState({ failed: false });
    }, this.#pauseMs);
    this.props.onFailure?.();
  }

  override componentWillUnmount() {
    clearTimeout(this.#drawing);
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children;
  }
}
