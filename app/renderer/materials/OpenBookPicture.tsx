// An open book, drawn in a library that holds no source yet.

export function OpenBookPicture() {
  return (
    <svg aria-hidden="true" viewBox="0 0 76 58" fill="none" stroke="currentColor" strokeWidth="1.6" className="w-19">
      <path d="M1 1.5c15 0 28 1 37 8 9-7 22-8 37-8V48c-15 0-28 1-37 8-9-7-22-8-37-8zM38 9.5V56" />
      <path
        className="opacity-60"
        d="M10 13c7.5 0 13 .8 19 4M10 22c7.5 0 13 .8 19 4M10 31c7.5 0 13 .8 19 4M66 13c-7.5 0-13 .8-19 4M66 22c-7.5 0-13 .8-19 4"
      />
    </svg>
  )
}
