@rem Windows has no "exec", by which the npm scripts leave the shell, so that signals reach the starter itself.
@%*
