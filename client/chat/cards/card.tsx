import { Image } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type CSSProperties, Fragment, type ReactNode, type SyntheticEvent, useState } from 'react'
import { readFileAddress } from '#common/files.ts'
import { type Fields, readRecord, readText } from '#common/lenient.ts'
import { brokenPictures } from '#ui/broken-pictures.ts'
import { isCardAction, runCardAction } from './card-actions.ts'
import {
  fillTemplate,
  listOf,
  numberOf,
  objectOf,
  parseColor,
  parseCrossAxis,
  parseFontWeight,
  parseInsets,
  parseMainAxis,
  parseTextAlign,
  resolveTemplates,
} from './card-values.ts'
import css from './cards.module.css'

/** Draws a card whose layout comes with the message: `root` is a tree of nodes, and `data` fills the templates in their texts. */
export function Card({ payload }: { payload: unknown }) {
  const { root, data } = readRecord(payload)
  if (root === undefined || root === null) return null
  return <div className={css.card}>{renderRoot(root, data)}</div>
}

function renderRoot(root: unknown, data: unknown): ReactNode {
  try {
    const values = objectOf(data, 'data') ?? {}
    return buildNodeSafely(objectOf(resolveTemplates(root, values), 'root'), values)
  } catch {
    return <p className={css.broken}>[卡片渲染异常]</p>
  }
}

/** Shows an error in place of a node that cannot be built. The rest of the card is still shown. */
function buildNodeSafely(node: unknown, data: Fields): ReactNode {
  try {
    return buildNode(objectOf(node, 'part') ?? {}, data)
  } catch (error) {
    return (
      <p className={css.brokenPart}>
        [节点异常:{readText(readRecord(node).type)}] {(error as Error).message}
      </p>
    )
  }
}

function buildNode(node: Fields, data: Fields): ReactNode {
  const type = readText(node.type)
  const style = objectOf(node.style, 'style') ?? {}
  const action = objectOf(node.action, 'action') ?? {}
  const filled = (text: unknown, otherwise?: string) => fillTemplate(readText(text, otherwise), data)
  switch (type) {
    case 'column':
    case 'row':
      return withAction(action, buildLine(type, node, style, data))
    case 'stack': {
      const children = listOf(node.children, 'children').map((child, index) => <div key={index}>{buildNodeSafely(child, data)}</div>)
      return withAction(
        action,
        <div className={css.stack} style={boxStyle(style)}>
          {children}
        </div>,
      )
    }
    case 'text':
      return withAction(
        action,
        // Puts the padding around the text. Inside the text, it would reveal lines that `maxLines` cuts off.
        <div style={boxStyle(style)}>
          <p className={css.text} style={textStyle(style)}>
            {filled(node.text)}
          </p>
        </div>,
      )
    case 'image':
      return withAction(action, <CardImage address={readFileAddress(filled(node.src))} {...imageStyle(style)} />)
    case 'button': {
      const { name, params } = readAction(action)
      return (
        <div style={boxStyle(style)}>
          <button type="button" className={css.button} style={buttonStyle(style)} disabled={!isCardAction(name)} onClick={tap(name, params)}>
            {filled(node.text, '按钮')}
          </button>
        </div>
      )
    }
    case 'spacer':
      return <div className={css.spacer} style={{ width: numberOf(style.width, 'width'), height: numberOf(style.height, 'height') }} />
    case 'divider':
      return <div className={css.divider} style={{ height: numberOf(style.height, 'height') ?? 1, background: parseColor(style.background) }} />
    default:
      return `[unknown:${type}]`
  }
}

function buildLine(type: 'column' | 'row', node: Fields, style: Fields, data: Fields): ReactNode {
  const isWide = style.width === 'match'
  const children = listOf(node.children, 'children').map((child, index) => {
    const flexGrow = readRecord(readRecord(child).style).flex
    const view = buildNodeSafely(child, data)
    if (typeof flexGrow !== 'number') return <Fragment key={index}>{view}</Fragment>
    return (
      <div key={index} className={css.share} style={{ flexGrow: Math.trunc(flexGrow) }}>
        {view}
      </div>
    )
  })
  const look: CSSProperties = {
    gap: numberOf(style.gap, 'gap'),
    justifyContent: parseMainAxis(style.justify),
    alignItems: type === 'column' && isWide ? 'stretch' : parseCrossAxis(style.align),
  }
  return (
    <div className={css.line} data-type={type} data-wide={isWide || undefined} style={{ ...look, ...boxStyle(style) }}>
      {children}
    </div>
  )
}

const boxStyle = (style: Fields): CSSProperties => ({
  padding: parseInsets(style.padding),
  margin: parseInsets(style.margin),
  background: parseColor(style.background),
  borderRadius: numberOf(style.radius, 'radius'),
})

function textStyle({ color, fontSize, fontWeight, textAlign, maxLines, lineHeight }: Fields): CSSProperties {
  const [size, height, lines] = [numberOf(fontSize, 'fontSize'), numberOf(lineHeight, 'lineHeight'), numberOf(maxLines, 'maxLines')]
  if (lines !== undefined && !(Number.isInteger(lines) && lines > 0)) throw new TypeError('maxLines is not a number of lines')
  return {
    color: parseColor(color),
    fontSize: size,
    fontWeight: parseFontWeight(fontWeight),
    textAlign: parseTextAlign(textAlign),
    lineHeight: height && height / (size ?? 14),
    ...(lines && { display: '-webkit-box', overflow: 'hidden', WebkitBoxOrient: 'vertical', WebkitLineClamp: lines }),
  }
}

function buttonStyle({ background, color, fontSize, padding, radius, borderColor, borderWidth }: Fields): CSSProperties {
  return {
    background: parseColor(background),
    color: parseColor(color),
    fontSize: numberOf(fontSize, 'fontSize'),
    padding: parseInsets(padding),
    borderRadius: numberOf(radius, 'radius'),
    borderColor: parseColor(borderColor),
    borderWidth: numberOf(borderWidth, 'borderWidth'),
  }
}

interface ImageLook {
  isWide: boolean
  look: CSSProperties
}

function imageStyle({ width, height, objectFit, radius }: Fields): ImageLook {
  const isWide = width === 'match'
  return {
    isWide,
    look: {
      width: isWide ? undefined : (numberOf(width, 'width') ?? 48),
      height: numberOf(height, 'height') ?? 120,
      objectFit: objectFit === 'contain' ? 'contain' : 'cover',
      borderRadius: numberOf(radius, 'radius'),
    },
  }
}

const CardImage = observer(function CardImage({ address, isWide, look }: ImageLook & { address: string | undefined }) {
  const [isLoading, setIsLoading] = useState(true)
  const common = { className: css.image, 'data-wide': isWide || undefined, 'data-empty': isLoading || undefined, style: look }
  if (!address || brokenPictures.has(address)) {
    return (
      <div {...common}>
        <Image />
      </div>
    )
  }
  return (
    <img
      {...common}
      src={address}
      alt=""
      decoding="async"
      draggable={false}
      onLoad={() => setIsLoading(false)}
      onError={() => brokenPictures.add(address)}
    />
  )
})

const readAction = ({ name, params }: Fields) => ({ name: readText(name), params: readRecord(params) })

/** Stops the event, since an element around this one may have an action, too. */
const tap = (name: string, params: Fields) => (event: SyntheticEvent) => {
  event.stopPropagation()
  runCardAction(name, params)
}

function withAction(action: Fields, view: ReactNode): ReactNode {
  const { name, params } = readAction(action)
  if (!isCardAction(name)) return view
  const run = tap(name, params)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button must not contain other buttons
    <div role="button" tabIndex={0} className={css.tap} onClick={run} onKeyDown={event => event.key === 'Enter' && run(event)}>
      {view}
    </div>
  )
}
