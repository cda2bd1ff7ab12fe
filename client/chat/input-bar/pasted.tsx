import { useEffect, useState } from 'react'
import css from './input-bar.module.css'

/** Shows pasted files before they are sent: pictures as such, and other files by name. */
export function Pasted({ files }: { files: readonly File[] }) {
  return (
    <div className={css.pasted}>
      {files.map((file, index) => (file.type.startsWith('image/') ? <Preview key={index} file={file} /> : <span key={index}>{file.name}</span>))}
    </div>
  )
}

function Preview({ file }: { file: File }) {
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    const made = URL.createObjectURL(file)
    setAddress(made)
    return () => URL.revokeObjectURL(made)
  }, [file])
  return address && <img src={address} alt={file.name} />
}
