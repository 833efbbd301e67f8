// What other areas may use of the learning wiki. Its page is not here: the route table loads it by itself.
export { WikiStore } from './store'
