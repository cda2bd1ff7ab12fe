/** Draws the pictures of the mall's sample products and of the lottery's prizes. Run this script after changing it. */
import sharp from 'sharp'

/** `tone`: a light and a dark shade of each colour. `ground`: the pale background. */
const colours = {
  blue: { tone: ['#6aa3f8', '#3a74dd'], ground: ['#f3f6fb', '#dde7f5'], shadow: '#9fb3cc' },
  cream: { tone: ['#fffdf7', '#f1e6d0'], ground: ['#ece2d2', '#d8c8b0'], shadow: '#a8957a' },
  apricot: { tone: ['#ffc98a', '#f09a4a'], ground: ['#fdf4e9', '#f6e2ca'], shadow: '#cfae86' },
  green: { tone: ['#84b797', '#4a8161'], ground: ['#f0f5f1', '#d8e6dc'], shadow: '#93b09c' },
  teal: { tone: ['#43b0b3', '#23868b'], ground: ['#eff7f7', '#d3e8e9'], shadow: '#8fb4b6' },
  amber: { tone: ['#f9cf74', '#e59f38'], ground: ['#fbf4e8', '#f2e1c4'], shadow: '#c4a877' },
  coral: { tone: ['#f79a86', '#e06a55'], ground: ['#fbf1ee', '#f1dad3'], shadow: '#c9a399' },
  pink: { tone: ['#f8b3c7', '#e5819f'], ground: ['#fbf0f3', '#f3dbe2'], shadow: '#cfa5b1' },
  violet: { tone: ['#a99cf0', '#7566cf'], ground: ['#f3f1fb', '#e0dcf3'], shadow: '#aaa2cc' },
  navy: { tone: ['#5a6fb8', '#3d4e93'], ground: ['#eef1f8', '#d9deee'], shadow: '#8b94b8' },
  ink: { tone: ['#596273', '#313847'], ground: ['#f1f3f6', '#dde1e8'], shadow: '#9aa2b0' },
  brown: { tone: ['#b98b63', '#8a5f3d'], ground: ['#f8f2ea', '#eadccb'], shadow: '#b79f85' },
}

const shadow = (rx, cy = 478, cx = 300) => `<ellipse cx="${cx}" cy="${cy}" rx="${rx}" ry="${Math.round(rx / 7)}" fill="var(--shadow)" opacity=".5"/>`
const shine = (path, width = 12) => `<path d="${path}" fill="none" stroke="#fff" stroke-width="${width}" opacity=".35" stroke-linecap="round"/>`
/** The app's logo: a smiling speech bubble. */
const bubble = (x, y, scale = 1, face = 'var(--print-face)', fill = 'var(--print)') =>
  `<g transform="translate(${x} ${y}) scale(${scale})"><path fill="${fill}" d="M-44-34h88q16 0 16 16v34q0 16-16 16H-6l-20 20v-20h-18q-16 0-16-16v-34q0-16 16-16z"/><g fill="${face}"><circle cx="-20" r="6"/><circle cx="20" r="6"/><path d="M-10 10q10 9 20 0" stroke="${face}" stroke-width="5" fill="none" stroke-linecap="round"/></g></g>`

const coin = (x, y, scale = 1) =>
  `<g transform="translate(${x} ${y}) scale(${scale})"><circle r="150" fill="#f5a524"/><circle r="122" fill="#ffc956"/>${bubble(0, 2, 1.5, '#f5a524', '#fff')}<path d="M-96-50Q-72-100-18-108" fill="none" stroke="#fff" stroke-width="13" opacity=".6" stroke-linecap="round"/></g>`

const drawings = {
  coin: coin(300, 300),
  'coin-pair': `${coin(212, 240, 0.86)}${coin(370, 360)}`,
  coins: `${coin(190, 210, 0.8)}${coin(420, 230, 0.8)}${coin(300, 380)}`,
  crown: `<path d="M96 210q-4-20 16-12l92 62 80-132q16-20 32 0l80 132 92-62q20-8 16 12l-44 220H140z" fill="url(#tone)"/><rect x="136" y="430" width="328" height="52" rx="22" fill="var(--dark)"/>
    ${[
      [104, 196, 24],
      [300, 118, 28],
      [496, 196, 24],
    ]
      .map(([x, y, r]) => `<circle cx="${x}" cy="${y}" r="${r}" fill="#ffe9a8"/>`)
      .join('')}${bubble(300, 342, 1.25, '#e59f38', '#fff')}${shine('M150 286l22 108', 13)}`,
  ticket: `<g transform="rotate(-12 300 300)"><path d="M92 190h416q20 0 20 20v52a38 38 0 0 0 0 76v52q0 20-20 20H92q-20 0-20-20v-52a38 38 0 0 0 0-76v-52q0-20 20-20z" fill="url(#tone)"/>
    <path d="M408 214v172" stroke="#fff" stroke-width="9" stroke-dasharray="4 24" stroke-linecap="round" opacity=".75"/><path d="M172 262l14-2 34 28 30-56q8-10 16 0l30 56 34-28 14 2-18 96H190z" fill="#ffe9a8"/>${shine('M112 222h96', 10)}</g>`,
  mug: `${shadow(150, 462)}<path d="M404 250h34q54 0 54 58t-62 66h-26v-34h22q30-2 30-32t-24-28h-28z" fill="var(--dark)"/>
    <path d="M178 200h236v196q0 66-66 66H244q-66 0-66-66z" fill="url(#tone)"/><ellipse cx="296" cy="200" rx="118" ry="24" fill="#fff" opacity=".72"/>
    <ellipse cx="296" cy="204" rx="102" ry="18" fill="#8a5a3a"/>${shine('M204 236v150')}${bubble(300, 338)}`,
  flask: `${shadow(112, 520)}<rect x="222" y="180" width="156" height="338" rx="34" fill="url(#tone)"/><rect x="236" y="92" width="128" height="96" rx="20" fill="#f4f1ea"/>
    <rect x="236" y="164" width="128" height="24" fill="#dcd5c6"/>${shine('M248 226v246')}${bubble(312, 350, 0.55)}`,
  lamp: `${shadow(140, 500)}<path d="M150 420L230 250H370L450 420z" fill="#ffe9b0" opacity=".6"/><rect x="292" y="240" width="16" height="240" rx="8" fill="#8a7458"/>
    <ellipse cx="300" cy="488" rx="92" ry="18" fill="#a58d6c"/><path d="M206 256Q216 130 300 130T394 256Q300 286 206 256z" fill="url(#tone)"/><ellipse cx="300" cy="256" rx="94" ry="18" fill="#fff3cf"/>`,
  candle: `${shadow(130, 488)}<path d="M300 118q34 44 0 84-34-40 0-84z" fill="#ffb84d"/><path d="M300 150q15 24 0 46-15-22 0-46z" fill="#fff3cf"/><rect x="296" y="194" width="8" height="44" rx="4" fill="#6b5a49"/>
    <rect x="182" y="222" width="236" height="264" rx="38" fill="#fff" opacity=".55"/><path d="M196 262h208v182q0 30-30 30H226q-30 0-30-30z" fill="url(#tone)"/><ellipse cx="300" cy="262" rx="104" ry="17" fill="#fff" opacity=".45"/>
    <rect x="236" y="318" width="128" height="100" rx="12" fill="#fffdf8"/><path d="M300 340q30 22 0 58-30-36 0-58z" fill="var(--light)"/>${shine('M212 290v140', 9)}`,
  umbrella: `${shadow(120, 512, 320)}<path d="M300 130V470q0 40 34 40t34-36" fill="none" stroke="#7b6450" stroke-width="14" stroke-linecap="round"/>
    <path d="M96 320Q110 128 300 120T504 320Q470 286 436 320Q402 286 368 320Q334 286 300 320Q266 286 232 320Q198 286 164 320Q130 286 96 320z" fill="url(#tone)"/>
    <path d="M300 120Q232 190 232 320M300 120Q368 190 368 320" stroke="#fff" stroke-width="4" opacity=".4" fill="none"/>`,
  tote: `${shadow(170, 510)}<path d="M220 232Q220 96 300 96T380 232" fill="none" stroke="#d3bda6" stroke-width="17"/><path d="M150 216h300l22 290H128z" fill="#f6ebd6"/><path d="M150 216h300l2 22H148z" fill="#e1d1ba"/>
    <g transform="translate(300 376)"><circle r="62" fill="url(#tone)"/><path d="M-62 8Q-30-22 0 8T62 8A62 62 0 0 1-62 8z" fill="#2f6d8f"/><path d="M-54 30Q-28 10 0 30T54 30" stroke="#fff" stroke-width="5" fill="none"/></g>`,
  backpack: `${shadow(150, 500)}<path d="M254 150q0-52 46-52t46 52" fill="none" stroke="var(--dark)" stroke-width="16"/><rect x="134" y="300" width="60" height="150" rx="28" fill="var(--dark)"/><rect x="406" y="300" width="60" height="150" rx="28" fill="var(--dark)"/>
    <path d="M164 270q0-130 136-130t136 130v176q0 52-52 52H216q-52 0-52-52z" fill="url(#tone)"/><path d="M190 262h220" stroke="#fff" stroke-width="6" opacity=".5" stroke-linecap="round"/><rect x="372" y="254" width="14" height="36" rx="7" fill="#ffd98a"/>
    <rect x="198" y="330" width="204" height="140" rx="32" fill="var(--dark)" opacity=".55"/><path d="M216 362h168" stroke="#fff" stroke-width="5" opacity=".5" stroke-linecap="round"/>${bubble(300, 412, 0.6)}${shine('M196 236q10-62 70-70', 9)}`,
  cap: `${shadow(170, 440, 310)}<path d="M140 376q-20-200 152-200 158 0 158 176z" fill="url(#tone)"/><path d="M292 176q-70 60-62 196M292 176q74 50 86 182" stroke="#fff" stroke-width="4" opacity=".35" fill="none"/><ellipse cx="292" cy="176" rx="15" ry="10" fill="var(--dark)"/>
    <path d="M140 372q150-48 314-22 92 16 104 62 4 18-16 14-196-46-388-14-20 2-18-20z" fill="var(--dark)"/><path d="M150 392q190-42 392 16" stroke="#fff" stroke-width="4" opacity=".3" fill="none"/>${bubble(306, 280, 0.8)}`,
  notebook: `<g transform="rotate(-9 300 300)"><rect x="172" y="126" width="284" height="376" rx="18" fill="var(--shadow)" opacity=".45"/><rect x="160" y="112" width="284" height="376" rx="18" fill="url(#tone)"/><path d="M178 112h24v376h-24q-18 0-18-18V130q0-18 18-18z" fill="#000" opacity=".2"/>
    <rect x="402" y="112" width="14" height="376" fill="#f2b84b"/><rect x="234" y="192" width="130" height="64" rx="8" fill="#fff"/><path d="M252 214h94M252 234h60" stroke="#b9c2dd" stroke-width="7" stroke-linecap="round"/></g>
    <g transform="rotate(24 480 330)"><rect x="470" y="190" width="20" height="260" rx="8" fill="#f2b84b"/><path d="M470 450h20l-10 34z" fill="#f7dfc0"/></g>`,
  pens: `${shadow(150, 498)}${[
    ['#f79a86', -17, 240],
    ['#f9cf74', -8, 270],
    ['#84b797', 1, 300],
    ['#6aa3f8', 10, 330],
    ['#a99cf0', 19, 360],
  ]
    .map(
      ([colour, turn, x]) =>
        `<g transform="rotate(${turn} ${x} 480)"><rect x="${x - 15}" y="120" width="30" height="224" rx="15" fill="${colour}"/><rect x="${x - 15}" y="120" width="30" height="112" rx="15" fill="#fff" opacity=".45"/><rect x="${x + 5}" y="136" width="7" height="78" rx="3.5" fill="${colour}"/></g>`,
    )
    .join(
      '',
    )}<path d="M196 330h208l-18 140q-4 28-32 28H246q-28 0-32-28z" fill="#fffdf8"/><path d="M196 330h208l-3 24H199z" fill="#000" opacity=".06"/>${bubble(300, 420, 0.8, '#fffdf8', 'var(--dark)')}`,
  postcards: `<g transform="rotate(-14 300 320)"><rect x="130" y="180" width="330" height="230" rx="14" fill="var(--shadow)" opacity=".4"/><rect x="122" y="170" width="330" height="230" rx="14" fill="#fff"/><rect x="138" y="186" width="298" height="198" rx="6" fill="#f7c9a8"/></g>
    <g transform="rotate(-3 300 320)"><rect x="140" y="196" width="330" height="230" rx="14" fill="var(--shadow)" opacity=".4"/><rect x="132" y="188" width="330" height="230" rx="14" fill="#fff"/><rect x="148" y="204" width="298" height="198" rx="6" fill="#a9d3d6"/></g>
    <g transform="rotate(8 300 330)"><rect x="142" y="220" width="330" height="230" rx="14" fill="var(--shadow)" opacity=".45"/><rect x="134" y="210" width="330" height="230" rx="14" fill="#fff"/><clipPath id="card"><rect x="150" y="226" width="298" height="198" rx="6"/></clipPath>
    <g clip-path="url(#card)"><rect x="150" y="226" width="298" height="198" fill="#ffe3bd"/><circle cx="372" cy="292" r="34" fill="#ff9d6b"/><path d="M130 392l92-104 74 76 50-46 120 106v30H130z" fill="#6f93c4"/><path d="M130 412q80-44 170-14t170-6v60H130z" fill="#44699b"/></g></g>`,
  earphones: `${shadow(150, 478)}<path d="M178 300q0-128 122-128t122 128z" fill="var(--dark)"/><path d="M200 300q6-104 100-104t100 104z" fill="#000" opacity=".18"/>
    ${[252, 348].map(x => `<rect x="${x - 11}" y="238" width="22" height="90" rx="11" fill="#fff"/><ellipse cx="${x}" cy="232" rx="30" ry="34" fill="#fff"/><ellipse cx="${x + (x < 300 ? 9 : -9)}" cy="228" rx="11" ry="15" fill="#c9d2df"/>`).join('')}
    <path d="M170 296h260v78q0 100-100 100h-60q-100 0-100-100z" fill="url(#tone)"/><circle cx="300" cy="352" r="6" fill="#7ee0a1"/>${bubble(300, 410, 0.55)}${shine('M194 330v36q0 40 22 62', 9)}`,
  powerbank: `${shadow(140, 500, 310)}<path d="M310 150q20-66 84-56 72 12 60 100t-8 170" fill="none" stroke="#fff" stroke-width="14" stroke-linecap="round"/><rect x="428" y="350" width="36" height="64" rx="10" fill="#fff"/><rect x="435" y="412" width="22" height="24" rx="4" fill="#aab4c4"/>
    <g transform="rotate(-7 280 320)"><rect x="186" y="140" width="196" height="352" rx="44" fill="url(#tone)"/><path d="M296 236l-44 74h34l-14 60 48-76h-36z" fill="#fff"/>${[0, 1, 2, 3].map(dot => `<circle cx="${254 + dot * 20}" cy="438" r="6" fill="#fff" opacity="${dot < 3 ? 1 : 0.4}"/>`).join('')}${shine('M210 196v196', 9)}</g>`,
  speaker: `${shadow(160, 490)}<path d="M404 214q78-20 74 52t-44 74" fill="none" stroke="#7b6450" stroke-width="12" stroke-linecap="round"/><rect x="164" y="168" width="272" height="318" rx="86" fill="url(#tone)"/><circle cx="300" cy="348" r="94" fill="#000" opacity=".16"/>
    ${[-2, -1, 0, 1, 2].flatMap(row => [-2, -1, 0, 1, 2].map(column => (Math.abs(row) + Math.abs(column) < 4 ? `<circle cx="${300 + column * 30}" cy="${348 + row * 30}" r="6.5" fill="#fff" opacity=".75"/>` : ''))).join('')}
    <rect x="262" y="204" width="76" height="14" rx="7" fill="#fff" opacity=".75"/>${shine('M188 290v104', 10)}`,
  tea: `${shadow(130, 496)}<path d="M184 196h232v270q0 26-116 26t-116-26z" fill="url(#tone)"/><ellipse cx="300" cy="196" rx="116" ry="24" fill="var(--dark)"/><path d="M176 150h248v44q0 26-124 26t-124-26z" fill="#f4ead6"/><ellipse cx="300" cy="150" rx="124" ry="25" fill="#fffaf0"/>
    <rect x="236" y="272" width="128" height="164" rx="10" fill="#fffaf0"/><path d="M300 292q50 40 0 104-50-64 0-104z" fill="var(--light)"/><path d="M300 306v100" stroke="var(--dark)" stroke-width="5" stroke-linecap="round"/><path d="M300 336l16-14M300 360l18-16M300 346l-16-14" stroke="var(--dark)" stroke-width="4" stroke-linecap="round"/>${shine('M206 246v200', 9)}`,
  coffee: `${shadow(150, 500)}<path d="M192 190h216l24 282q2 26-24 26H192q-26 0-24-26z" fill="url(#tone)"/><path d="M186 118h228l-6 74H192z" fill="var(--dark)"/><path d="M186 118h228l-2 22H188z" fill="#fff" opacity=".25"/><circle cx="300" cy="344" r="76" fill="#fffaf0"/>
    <g transform="rotate(32 300 344)"><ellipse cx="300" cy="344" rx="34" ry="48" fill="#7a4b2a"/><path d="M300 298q-18 24 0 46t0 46" fill="none" stroke="#fffaf0" stroke-width="7" stroke-linecap="round"/></g>
    ${[
      [452, 478, 20],
      [486, 494, -30],
      [130, 492, 40],
    ]
      .map(
        ([x, y, turn]) =>
          `<g transform="rotate(${turn} ${x} ${y})"><ellipse cx="${x}" cy="${y}" rx="13" ry="18" fill="#7a4b2a"/><path d="M${x} ${y - 16}q-6 8 0 16t0 16" stroke="#c99b74" stroke-width="3" fill="none"/></g>`,
      )
      .join('')}`,
  cookies: `${shadow(180, 486)}<circle cx="356" cy="270" r="132" fill="var(--dark)"/><circle cx="356" cy="270" r="114" fill="url(#tone)"/>${bubble(372, 222, 0.8)}<path d="M120 372h330v66q0 46-46 46H166q-46 0-46-46z" fill="url(#tone)"/><ellipse cx="285" cy="372" rx="165" ry="36" fill="#fffaf0"/>
    ${[
      [192, 352, 46],
      [292, 336, 50],
      [380, 356, 44],
      [244, 374, 44],
      [336, 382, 46],
    ]
      .map(
        ([x, y, r]) =>
          `<circle cx="${x}" cy="${y}" r="${r}" fill="#dba263"/><circle cx="${x}" cy="${y - 3}" r="${r - 5}" fill="#ecbd80"/>${[
            [-14, -12],
            [12, -16],
            [16, 8],
            [-8, 12],
            [-22, 4],
          ]
            .map(([dx, dy]) => `<circle cx="${x + dx}" cy="${y + dy}" r="5.5" fill="#7a4b2a"/>`)
            .join('')}`,
      )
      .join('')}
    <path d="M120 380q165 64 330 0v58q0 46-46 46H166q-46 0-46-46z" fill="url(#tone)"/>${shine('M142 418v24', 9)}`,
  plush: `${shadow(150, 484)}<ellipse cx="236" cy="462" rx="36" ry="24" fill="var(--dark)"/><ellipse cx="364" cy="462" rx="36" ry="24" fill="var(--dark)"/><ellipse cx="128" cy="336" rx="26" ry="42" fill="var(--dark)" transform="rotate(28 128 336)"/><ellipse cx="472" cy="336" rx="26" ry="42" fill="var(--dark)" transform="rotate(-28 472 336)"/>
    <path d="M218 152h164q86 0 86 86v134q0 86-86 86H218q-86 0-86-86V238q0-86 86-86z" fill="url(#tone)"/><path d="M318 156q-10-56 36-64 8 42-14 66z" fill="var(--dark)"/>
    <circle cx="236" cy="292" r="17" fill="#27303f"/><circle cx="364" cy="292" r="17" fill="#27303f"/><circle cx="242" cy="286" r="5.500" fill="#fff"/><circle cx="370" cy="286" r="5.500" fill="#fff"/><path d="M274 326q26 26 52 0" stroke="#27303f" stroke-width="9" fill="none" stroke-linecap="round"/>
    <circle cx="196" cy="336" r="22" fill="#ff8d9c" opacity=".55"/><circle cx="404" cy="336" r="22" fill="#ff8d9c" opacity=".55"/>${shine('M164 262q4-66 62-76', 11)}`,
  badges: `${[
    [206, 240, '#6aa3f8', '#3a74dd'],
    [402, 268, '#f9cf74', '#e59f38'],
    [280, 416, '#f79a86', '#e06a55'],
  ]
    .map(
      ([x, y, light, dark]) =>
        `<ellipse cx="${x + 8}" cy="${y + 16}" rx="92" ry="90" fill="var(--shadow)" opacity=".5"/><circle cx="${x}" cy="${y}" r="92" fill="${dark}"/><circle cx="${x}" cy="${y}" r="80" fill="${light}"/><path d="M${x - 60} ${y - 22}q14-34 46-44" fill="none" stroke="#fff" stroke-width="9" opacity=".5" stroke-linecap="round"/>`,
    )
    .join('')}
    ${bubble(206, 240, 0.85, '#3a74dd')}<path d="M402 220l15 31 34 5-25 24 6 34-30-16-30 16 6-34-25-24 34-5z" fill="#fff"/><path d="M280 458q-50-34-50-62 0-26 25-26 17 0 25 17 8-17 25-17 25 0 25 26 0 28-50 62z" fill="#fff"/>`,
  shirt: `${shadow(140, 514)}<path d="M222 128L116 186l34 102 50-20v212q0 22 22 22h156q22 0 22-22V268l50 20 34-102-106-58q-18 40-78 40t-78-40z" fill="url(#tone)"/><path d="M222 128q18 40 78 40t78-40l-16-8q-16 30-62 30t-62-30z" fill="#000" opacity=".12"/>
    <path d="M200 268v60M400 268v60" stroke="#000" stroke-width="4" opacity=".1"/>${bubble(300, 304, 1.15)}`,
}

const goods = {
  mug: ['blue', 'cream', 'apricot'],
  flask: ['green', 'pink', 'ink'],
  lamp: ['amber'],
  candle: ['violet', 'apricot'],
  umbrella: ['teal', 'navy'],
  tote: ['coral'],
  backpack: ['navy', 'teal', 'apricot'],
  cap: ['coral', 'ink'],
  notebook: ['navy', 'coral', 'green'],
  pens: ['violet'],
  postcards: ['blue'],
  earphones: ['blue', 'pink'],
  powerbank: ['teal', 'violet'],
  speaker: ['apricot', 'green'],
  tea: ['green', 'coral'],
  coffee: ['brown'],
  cookies: ['amber'],
  plush: ['blue', 'pink', 'amber'],
  badges: ['pink'],
  shirt: ['cream', 'navy'],
}

const prizes = { coin: 'amber', 'coin-pair': 'amber', coins: 'amber', crown: 'amber', ticket: 'violet', mug: 'blue', flask: 'green' }

/** Without `ground`, the background is transparent. */
function svg(drawing, { tone: [light, dark], ground, shadow = 'none' }, isPale) {
  const stop = (offset, colour) => `<stop offset="${offset}" stop-color="${colour}"/>`
  const gradient = (id, from, to) => `<linearGradient id="${id}" x1="0" y1="0" x2=".6" y2="1">${stop(0, from)}${stop(1, to)}</linearGradient>`
  // Replaces the CSS variables, which the SVG renderer does not support.
  const named = { light, dark: isPale ? '#cdbb98' : dark, shadow, print: isPale ? '#3a74dd' : '#fff', 'print-face': isPale ? '#fff' : dark }
  const body = drawing.replace(/var\(--([\w-]+)\)/g, (_, name) => named[name])
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 600"><defs>${ground ? gradient('ground', ...ground) : ''}${gradient('tone', light, dark)}</defs>${ground ? '<rect width="600" height="600" fill="url(#ground)"/>' : ''}<g transform="translate(42 32) scale(.86)">${body}</g></svg>`
}

for (const [name, tones] of Object.entries(goods)) {
  for (const tone of tones) {
    const source = Buffer.from(svg(drawings[name], colours[tone], tone === 'cream'))
    await sharp(source, { density: 96 })
      .resize(720)
      .removeAlpha()
      .webp({ quality: 82, effort: 6 })
      .toFile(`server/mall/pictures/${name}-${tone}.webp`)
  }
}

for (const [name, colour] of Object.entries(prizes)) {
  const source = Buffer.from(svg(drawings[name], { tone: colours[colour].tone }))
  const fitting = { fit: 'contain', background: 'transparent' }
  // Trims in a separate step, because `sharp` would otherwise resize first.
  const thing = await sharp(source, { density: 96 }).trim().toBuffer()
  await sharp(thing).resize(240, 240, fitting).webp({ quality: 88, effort: 6 }).toFile(`server/lottery/pictures/${name}.webp`)
}
