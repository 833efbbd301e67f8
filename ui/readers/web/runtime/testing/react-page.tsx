// A site made with React, whose button adds text and removes it again.
import { useState } from 'react'
import { createRoot } from 'react-dom/client'

/**
 * The one flag changes text in place, such as 1 to 2, and also adds or removes nodes beside
 * siblings that stay, such as 'You and ' before the bold name.
 */
function ReactPage() {
  const [isLiked, setLiked] = useState(false)
  return (
    <>
      <h1>{isLiked ? 'Liked whales' : 'Whales'}</h1>
      <p>
        {isLiked && 'You and '}
        <b>Ada</b> like them{isLiked && ' a lot'}
      </p>
      <div>
        {isLiked ? 2 : 1} comments
        {isLiked && <b> (new)</b>}
        <ul>
          {isLiked && <li>Mine</li>}
          <li>Hers</li>
        </ul>
        {isLiked && 'Mine is new.'}
        The end.
      </div>
      <button type="button" onClick={() => setLiked(!isLiked)}>
        Like
      </button>
    </>
  )
}

/**
 * The document must already contain a `main` element when this is called.
 */
export default () => createRoot(document.querySelector('main') as HTMLElement).render(<ReactPage />)
