// The picture of a library without books.

export function OpenBook() {
  // The first path draws the outline and the spine, the second three lines of text on each page,
  // mirrored about x = 38: those from 10 on the left answer those from 66 on the right.
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 76 58"
      fill="none"
      stroke="currentColor"
      strokeLinecap="round"
      className="w-19"
    >
      <path
        strokeWidth="1.6"
        strokeLinejoin="round"
        d="M38 8.5C31.500 3.500 17.500 1.500 1.500 2v46c16-.5 30 1.500 36.500 8.500 6.500-7 20.500-9 36.500-8.500V2c-16-.5-30 1.500-36.500 6.500zm0 0v48"
      />
      <path
        strokeWidth="1.4"
        className="opacity-60"
        d="M10 13c7 0 13 .8 19 3.500M10 23c7 0 13 .8 19 3.500M10 33c7 0 13 .8 19 3.500M66 13c-7 0-13 .8-19 3.500M66 23c-7 0-13 .8-19 3.500M66 33c-7 0-13 .8-19 3.500"
      />
    </svg>
  )
}
