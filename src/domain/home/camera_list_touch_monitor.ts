import {
  combineLatest,
  distinctUntilChanged,
  firstValueFrom,
  fromEvent,
  map,
  merge,
  NEVER,
  type Observable,
  ReplaySubject,
  startWith,
  switchMap,
  takeUntil,
  timer,
} from 'rxjs'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { provideWhileSignedIn } from '../../kernel/scope'

const quietMs = 700
export const camerasPagePath = '/home/cameras'

/**
 * Emits whether a finger is on the screen. Also emits at each scroll event, since a list may still be scrolling after
 * the finger has left it.
 */
function touches(): Observable<boolean> {
  const on = (type: string) => fromEvent(document, type, { capture: true })
  const isHeld = merge(
    on('pointerdown').pipe(map(() => true)),
    merge(on('pointerup'), on('pointercancel')).pipe(map(() => false)),
  )
  const scrolls = on('scroll').pipe(startWith(undefined))
  return combineLatest([isHeld.pipe(startWith(false)), scrolls]).pipe(map(([isTouched]) => isTouched))
}

/**
 * Detects when the list of cameras is visible and nobody touches it. Only then can a page or dialog open by itself,
 * because the user could otherwise tap it accidentally.
 */
export class CameraListTouchMonitor {
  static readonly provided = provideWhileSignedIn(
    get => new CameraListTouchMonitor(get(Router), get(Feedback), touches()),
  )

  readonly #isFree: Observable<boolean>
  readonly #closed = new ReplaySubject<void>(1)

  constructor(
    router: Pick<Router, 'pages'>,
    feedback: Pick<Feedback, 'overlays' | 'progress'>,
    private readonly touches: Observable<boolean>,
  ) {
    this.#isFree = combineLatest([router.pages.pipe(), feedback.overlays.pipe(), feedback.progress.pipe()]).pipe(
      map(([pages, ...others]) => pages.at(-1)?.path === camerasPagePath && others.every(({ length }) => length === 0)),
      distinctUntilChanged(),
    )
  }

  /**
   * Resolves to true when the user hasn't touched the list of cameras for `afterMs`, or to false if the home page
   * closes before that.
   */
  whenIdle(afterMs = quietMs): Promise<boolean> {
    const quiet = combineLatest([this.#isFree, this.touches]).pipe(
      switchMap(([isFree, isTouched]) => (isFree && !isTouched ? timer(afterMs) : NEVER)),
      map(() => true),
      takeUntil(this.#closed),
    )
    return firstValueFrom(quiet, { defaultValue: false })
  }

  dispose(): void {
    this.#closed.next()
  }
}
